// What a model file for comparing templates holds: a relator, and the clusterer and the cluster
// relator that go with it.
#pragma once

#include "cue/relator.h"
#include "kernel/basic/object_ref.h"

class qfr_FrontRelator : public kbs_ObjectImpl<qfr_FrontRelator, kvc_Relator> {
 public:
  qfr_FrontRelator() = default;
  qfr_FrontRelator(const qfr_FrontRelator& other) : qfr_FrontRelator() { *this = other; }
  qfr_FrontRelator& operator=(const qfr_FrontRelator& other);

  kvc_Clusterer* clusterer() const override;
  kvc_ClusterRelator* clusterRelator() const override;

  // The rest forwards to the inner relator. Without one, all but usesImageStamp are fatal.
  bool usesImageStamp() const override;
  bool acceptsFirst(const kbs_ClassId& cueClass) const override;
  bool acceptsSecond(const kbs_ClassId& cueClass) const override;
  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;
  float dispRelate(const kvc_Cue& a, const kvc_Cue& b, kts_Float2DVec& disp) const override;
  float relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                  int32_t bWords) const override;
  void relateGallery(const uint32_t* probe, const kvc_Gallery& gallery,
                     float* scores) const override;
  void similarityVector(const kvc_Cue& a, const kvc_Cue& b, kbs_FloatArr& out) const override;
  uint32_t imageStamp(const kvc_Cue& cue) const override;
  uint32_t imageStampMem(const uint32_t* tmpl, int32_t words) const override;

  void fields(kbs_FieldIo& io);

 private:
  const kvc_Relator& inner() const {
    krt_require(inner_);
    return *inner_;
  }

  kbs_ObjectRef relatorRef_;
  kbs_ObjectRef clustererRef_;
  kbs_ObjectRef clusterRelatorRef_;
  // The object of relatorRef_, looked up once because every comparison needs it.
  const kvc_Relator* inner_ = nullptr;
};

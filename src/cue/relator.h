// A relator scores two cues, or two templates in memory form; higher is more alike. The base class
// asks the cues themselves.
#pragma once

#include "kernel/runtime/object_impl.h"

class kbs_FloatArr;
class kbs_ObjectCollection;
class kts_Float2DVec;
class kvc_Clusterer;
class kvc_ClusterRelator;
class kvc_Cue;
struct kvc_Gallery;

class kvc_Relator : public kbs_ObjectImpl<kvc_Relator, kbs_Object> {
 public:
  kvc_Relator() = default;
  kvc_Relator(const kvc_Relator&) = default;

  virtual bool acceptsFirst(const kbs_ClassId& cueClass) const;
  virtual bool acceptsSecond(const kbs_ClassId& cueClass) const;

  // Owned by the relator; null when it cannot cluster or compare clusters.
  virtual kvc_Clusterer* clusterer() const { return nullptr; }
  virtual kvc_ClusterRelator* clusterRelator() const { return nullptr; }

  virtual float relate(const kvc_Cue& a, const kvc_Cue& b) const;
  virtual float dispRelate(const kvc_Cue& a, const kvc_Cue& b, kts_Float2DVec& disp) const;
  // Two templates, each with the number of words that can be read at its pointer.
  virtual float relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                          int32_t bWords) const;
  // Scores a probe against each template of a gallery, taking their lengths from their first words.
  // The default calls relateMem for each pair; an override must give bit-identical scores.
  virtual void relateGallery(const uint32_t* probe, const kvc_Gallery& gallery,
                             float* scores) const;
  virtual void similarityVector(const kvc_Cue& a, const kvc_Cue& b, kbs_FloatArr& out) const;

  // A stamp tells whether two templates come from the same picture.
  virtual bool usesImageStamp() const { return false; }
  virtual uint32_t imageStamp(const kvc_Cue& cue) const;
  virtual uint32_t imageStampMem(const uint32_t* tmpl, int32_t words) const;

 protected:
  // Assignment through the base class would slice; use `copy`.
  friend kbs_ObjectImpl<kvc_Relator, kbs_Object>;
  kvc_Relator& operator=(const kvc_Relator&) = default;
};

// Relates one cue to each of a collection.
class kvc_ArrRelator : public kbs_ObjectImpl<kvc_ArrRelator, kbs_Object> {
 public:
  virtual void relateArr(const kvc_Cue& probe, const kbs_ObjectCollection& cues,
                         kbs_FloatArr& scores) const;

  bool operator==(const kbs_Object& other) const override;
  void fields(kbs_FieldIo& io);
};

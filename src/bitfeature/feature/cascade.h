// Features made of stages, each a feature with a threshold. A window leaves at the first stage
// whose threshold it misses; detector/staged_score.h tells its score. No stage at all scores 1.
#pragma once

#include "bitfeature/feature/feature.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_arr.h"
#include "kernel/basic/scratch.h"
#include "kernel/basic/string_list.h"

class qbf_StagedFeature : public qbf_Feature {
 public:
  // The feature as a cascade or sequence, or null.
  static const qbf_StagedFeature* of(const qbf_Feature& feature);

  // Those of the first stage; 0 without one.
  int32_t patchWidth() const final;
  int32_t patchHeight() const final;
  int32_t columnsRead() const final { return columnsRead_; }

  float activity(const uint32_t* words) const final;
  void activities(const qbf_Windows& windows, float* out) const final;
  // The scores of a cascade that ends after `stageLimit` stages.
  float activity(const uint32_t* words, int32_t stageLimit) const;
  void activities(const qbf_Windows& windows, int32_t stageLimit, float* out) const;

 protected:
  void stageFields(kbs_FieldIo& io);
  void checkStages();

  kbs_FloatArr weights_;  // of the stages' margins; empty counts as all 1

 private:
  const qbf_Feature& stage(int32_t i) const {
    return static_cast<const qbf_Feature&>(*features_[i].object);
  }
  float weight(int32_t i) const { return weights_.size() > 0 ? weights_[i] : 1.0f; }
  void runStage(int32_t i, const qbf_Windows& windows, float* sums) const;

  kbs_ObjectArr features_;
  kbs_FloatArr thresholds_;
  int32_t columnsRead_ = 0;

  struct Work {
    std::vector<int32_t> survivors;
    std::vector<float> responses;
    qbf_WindowBuffer buffer;
  };
  kbs_Scratch<Work> work_;
};

class qbf_Cascade : public kbs_ObjectImpl<qbf_Cascade, qbf_StagedFeature> {
 public:
  kbs_String info;

  void fields(kbs_FieldIo& io);
};

// A cascade whose stages may have weights. They change the score, but not who passes.
class qbf_Sequence : public kbs_ObjectImpl<qbf_Sequence, qbf_StagedFeature> {
 public:
  kbs_StringList infoList;

  void fields(kbs_FieldIo& io);
};

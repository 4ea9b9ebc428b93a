// What the quad and the wave features share: a cascade whose records add to the activity one by
// one, in single precision. The minimum variance is tested by each record, for its own region.
#pragma once

#include "stagedfeature/feature/staged_feature.h"

template <class Family, class Record>
class qsf_LookupFeature : public qsf_StagedFeature<Family, Record> {
 public:
  using Patch = typename Family::Patch;
  using Opinion = typename Family::Opinion;

  // A colour model may call more stages active than it has; a grey one may not.
  void validate() const override {
    qsf_StagedFeature<Family, Record>::validate();
    krt_require(Family::colour || this->activeStageCount <= this->stageCount());
  }

  float activity(const Patch& patch) const override {
    const Record* next = this->records.data();
    float sum = 0;
    for (int32_t stage = 0; stage < stagesToRun(); ++stage)
      sum = addStage(sum, this->takeStage(stage, next), patch);
    return sum;
  }

 protected:
  virtual float addStage(float activity, std::span<const Record> stage,
                         const Patch& patch) const = 0;

  // A stage accepts an activity above its entry of `acceptThresholds`, which may be null.
  int32_t runStages(const Patch& patch, Opinion& opinion, const float* acceptThresholds) const {
    const int32_t stages = stagesToRun();
    opinion.stages += uint32_t(stages);
    const Record* next = this->records.data();
    for (int32_t stage = 0; stage < stages; ++stage) {
      opinion.activity = addStage(opinion.activity, this->takeStage(stage, next), patch);
      if (this->rejThrArr[stage] > opinion.activity) return opinion.status = qsf_Verdict::rejected;
      opinion.confidence += opinion.activity - this->rejThrArr[stage];
      if (acceptThresholds && opinion.activity > acceptThresholds[stage])
        return opinion.status = qsf_Verdict::accepted;
      ++opinion.stage;
    }
    return opinion.status = qsf_Verdict::passed;
  }

 private:
  int32_t stagesToRun() const {
    return std::min(this->activeStageCount, this->stageSizeArr.size());
  }
};

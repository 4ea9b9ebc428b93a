/*
 * Runs a cascade of rectangle records under one norm, taken from the deviation of the whole patch.
 * The evaluate overloads without an inverse deviation measure the variance, reject a patch below
 * the minimum and hand over to those with one, which do no variance test themselves. With an
 * opinion, activity and counts carry on from earlier features; without one, the sum starts at
 * zero.
 */
#include "stagedfeature/feature/rect_feature.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_RectFeature, qcf_ColourRectFeature);
KBS_CLASS(qlf_CompactRectFeature, qlf_GreyRectFeature);

// Contributions are summed as integers, unsigned so that overflow wraps, and scaled once per
// stage: a sum of 98304 adds 1.5. Rounding to float thus happens per stage, not per record.
template <class Record, class Patch>
static float addStage(float activity, std::span<const Record> stage, const Patch& patch,
                      int32_t norm) {
  uint32_t sum = 0;
  for (const Record& record : stage)
    sum += uint32_t(record.contribution(record.response(patch.linearCorner, patch.intWidth), norm));
  return float(activity + int32_t(sum) * qsf_RECT_ACTIVITY_UNIT);
}

template <class Family, class Record>
void qsf_RectFeature<Family, Record>::validate() const {
  qsf_StagedFeature<Family, Record>::validate();
  // The loops below do not clamp the active count, so this check keeps them within the stages and
  // their thresholds.
  krt_require(this->activeStageCount <= this->stageCount());
}

template <class Family, class Record>
float qsf_RectFeature<Family, Record>::activity(const Patch& patch) const {
  // A flat patch is not rejected here; its variance is raised to the minimum. The variance 1024
  // gives the deviation 32 and the norm 16384 / 32 = 512.
  const float variance = std::max(patch.variance(invArea), this->minVariance);
  const int32_t norm = qsf_rectNorm(qsf_inverseDeviation(variance));
  // Here a negative count means all stages.
  const int32_t stages = this->activeStageCount < 0 ? this->stageCount() : this->activeStageCount;
  const Record* next = this->records.data();
  float sum = 0;
  for (int32_t stage = 0; stage < stages; ++stage)
    sum = addStage(sum, this->takeStage(stage, next), patch, norm);
  return sum;
}

template <class Family, class Record>
int32_t qsf_RectFeature<Family, Record>::evaluate(const Patch& patch, float invDev) const {
  const int32_t norm = qsf_rectNorm(invDev);
  const Record* next = this->records.data();
  float sum = 0;
  for (int32_t stage = 0; stage < this->activeStageCount; ++stage) {
    sum = addStage(sum, this->takeStage(stage, next), patch, norm);
    // An activity equal to the threshold passes.
    if (this->rejThrArr[stage] > sum) return qsf_Verdict::rejected;
  }
  return qsf_Verdict::passed;
}

template <class Family, class Record>
int32_t qsf_RectFeature<Family, Record>::evaluate(const Patch& patch, float invDev,
                                                  Opinion& opinion) const {
  const int32_t norm = qsf_rectNorm(invDev);
  const int32_t stages = this->activeStageCount;
  // Added before the loop, so an early rejection still counts all active stages of this feature.
  opinion.stages += uint32_t(stages);
  const Record* next = this->records.data();
  for (int32_t stage = 0; stage < stages; ++stage) {
    // The thresholds apply to the running total: 2.0 from an earlier feature and -0.5 from this
    // stage are tested as 1.5.
    opinion.activity = addStage(opinion.activity, this->takeStage(stage, next), patch, norm);
    const float threshold = this->rejThrArr[stage];
    if (threshold > opinion.activity) return opinion.status = qsf_Verdict::rejected;
    // Only a passed stage gets here, so the margin is not negative: activity 1.5 over threshold
    // -0.5 adds 2.0.
    opinion.confidence += opinion.activity - threshold;
    ++opinion.stage;
  }
  return opinion.status = stages < 0 ? qsf_Verdict::rejected : qsf_Verdict::passed;
}

template <class Family, class Record>
int32_t qsf_RectFeature<Family, Record>::evaluate(const Patch& patch, Opinion& opinion) const {
  // The sums cover the patch's own size but are scaled by the model's invArea, so the two sizes
  // must agree.
  const float variance = patch.variance(invArea);
  // Only the status changes on this path; the activity and the counts stay as they were.
  if (this->minVariance > variance) return opinion.status = qsf_Verdict::rejected;
  // The qualified name bypasses virtual dispatch, so an override in a derived class would not be
  // called from here.
  return qsf_RectFeature::evaluate(patch, qsf_inverseDeviation(variance), opinion);
}

template <class Family, class Record>
int32_t qsf_RectFeature<Family, Record>::evaluate(const Patch& patch) const {
  const float variance = patch.variance(invArea);
  if (this->minVariance > variance) return qsf_Verdict::rejected;
  return qsf_RectFeature::evaluate(patch, qsf_inverseDeviation(variance));
}

template <class Family, class Record>
void qsf_RectFeature<Family, Record>::rectFields(kbs_FieldIo& io) {
  this->leadingFields(io);
  io("inv area =       ", invArea);
  io("min variance =   ", this->minVariance);
  io("stage size arr = ", this->stageSizeArr);
  this->trailingFields(io, {});
  // Validation needs the complete model, so it comes after the last field.
  if (io.reading()) validate();
}

template class qsf_RectFeature<qcf_ColourFamily, qcf_RectData>;
template class qsf_RectFeature<qlf_GreyFamily, qlf_CompactRectData>;

/*
 * Scores windows with a chain of stages, either one window at a time through qde_stagedScore or
 * many together. The batch path keeps the windows still in play in work_: runStage() scores them,
 * adds their margins to the sums in the output and shortens the list, so later stages have less to
 * do. Reading a model ends with checkStages(), and scoring relies on it for a threshold per stage.
 */
#include "bitfeature/feature/cascade.h"

#include <algorithm>
#include <numeric>

#include "detector/staged_score.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qbf_Cascade, qbf_StagedFeature);
KBS_CLASS(qbf_Sequence, qbf_StagedFeature);

const qbf_StagedFeature* qbf_StagedFeature::of(const qbf_Feature& feature) {
  if (const auto* cascade = kbs_maybe<qbf_Cascade>(&feature)) return cascade;
  return kbs_maybe<qbf_Sequence>(&feature);
}

int32_t qbf_StagedFeature::patchWidth() const {
  return features_.size() > 0 ? stage(0).patchWidth() : 0;
}

int32_t qbf_StagedFeature::patchHeight() const {
  return features_.size() > 0 ? stage(0).patchHeight() : 0;
}

float qbf_StagedFeature::activity(const uint32_t* words) const {
  return activity(words, features_.size());
}

float qbf_StagedFeature::activity(const uint32_t* words, int32_t stageLimit) const {
  const int32_t stages = std::min(stageLimit, features_.size());
  if (stages < 1) return 1;
  return qde_stagedScore(
      stages, qde_DivideByStages{stages},
      [&](int32_t i) { return stage(i).activity(words) - thresholds_[i]; },
      [&](int32_t i) { return weight(i); });
}

void qbf_StagedFeature::activities(const qbf_Windows& windows, float* out) const {
  activities(windows, features_.size(), out);
}

// Stage after stage over all windows that are left, so that each stage finds its lanes full.
void qbf_StagedFeature::activities(const qbf_Windows& windows, int32_t stageLimit,
                                   float* out) const {
  const int32_t stages = std::min(stageLimit, features_.size());
  // Every window starts as if it had failed, and those that pass all stages get the stage count
  // added back. With 4 stages and weights of 1, margins 0.5 and -0.25 end at -3.75, while four
  // margins that sum to 2 end at 2, both before qde_DivideByStages.
  std::fill_n(out, windows.count, stages < 1 ? 1.0f : -float(stages));
  if (stages < 1) return;

  std::vector<int32_t>& survivors = work_->survivors;
  survivors.resize(size_t(windows.count));
  std::iota(survivors.begin(), survivors.end(), 0);
  // Sized once for all windows, which is enough because the survivors only get fewer.
  work_->responses.resize(survivors.size());
  for (int32_t i = 0; i < stages && !survivors.empty(); ++i) runStage(i, windows, out);
  for (const int32_t window : survivors) out[window] += float(stages);
  std::transform(out, out + windows.count, out, qde_DivideByStages{stages});
}

void qbf_StagedFeature::runStage(int32_t i, const qbf_Windows& windows, float* sums) const {
  auto& [survivors, responses, buffer] = *work_;
  // While no window has left, the survivors are still 0, 1, 2 and so on, so the windows can be
  // used as they are. Later only the survivors are gathered, and only the columns this stage
  // reads.
  const bool allLeft = survivors.size() == size_t(windows.count);
  stage(i).activities(allLeft ? windows : buffer.gather(windows, survivors, stage(i).columnsRead()),
                      responses.data());

  const float threshold = thresholds_[i], stageWeight = weight(i);
  const float* response = responses.data();
  size_t kept = 0;
  // Response k belongs to survivor k. The list is compacted in place and in order; kept never
  // passes the reading position, so no unread entry is overwritten. A margin of exactly 0 stays
  // in.
  for (const int32_t window : survivors) {
    const float margin = *response++ - threshold;
    sums[window] += stageWeight * margin;
    survivors[kept] = window;
    kept += !(margin < 0);  // without a branch, which would be hard to predict
  }
  survivors.resize(kept);
}

void qbf_StagedFeature::stageFields(kbs_FieldIo& io) {
  io("feature arr = ", features_);
  io("thr arr =     ", thresholds_);
}

void qbf_StagedFeature::checkStages() {
  const int32_t stages = features_.size();
  krt_require(thresholds_.size() >= stages);
  krt_require(weights_.size() == 0 || weights_.size() >= stages);
  // The widest need of all the stages, so that whoever gathers windows by columnsRead() brings
  // enough for each stage.
  columnsRead_ = 0;
  for (int32_t i = 0; i < stages; ++i)
    columnsRead_ = std::max(columnsRead_, features_.elementAs<qbf_Feature>(i).columnsRead());
}

void qbf_Cascade::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  stageFields(io);
  io("info = ", info);
  if (io.reading()) checkStages();
}

void qbf_Sequence::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  stageFields(io);
  // Version 100 has no weights; in a new object they stay empty.
  if (version >= 101) io("wgt arr =     ", weights_);
  io("info list = ", infoList);
  if (io.reading()) checkStages();
}

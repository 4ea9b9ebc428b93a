#include "rectfeature/dbf_features.h"

#include "kernel/runtime/object_class.h"
#include "rectfeature/open_windows.h"

KBS_CLASS(krf_DbfSet, krf_RectPairFeature);
KBS_CLASS(krf_DbfCentipede, krf_RectPairFeature);

float krf_DbfSet::score(Pairs pairs, const uint32_t* window) const {
  float sum = 0;
  for (const krf_PlacedPair& pair : pairs) sum += pair.vote(window);
  return sum;
}

void krf_DbfSet::scoreRow(Pairs pairs, const uint32_t* window, std::span<const int32_t> xs,
                          float* scores) const {
  krf_sumVotes(pairs, window, xs, scores);
}

void krf_DbfSet::fields(kbs_FieldIo& io) {
  io.version(100);
  pairFields(io);
}

namespace {

struct Band {
  float lower;
  float upper;

  krf_OpenWindows::Verdict judge(float sum) const {
    const bool above = sum > upper;
    const bool below = sum < lower;
    // Table look-ups instead of branches, which would often be mispredicted.
    const float edges[] = {lower, upper};
    constexpr float bonuses[] = {-0.5f, 0.5f};
    return {sum, above + below == 0, (sum - edges[above]) + bonuses[above]};
  }
};

float undecidedScore(float sum) { return sum * 0.5f; }

}  // namespace

float krf_DbfCentipede::score(Pairs pairs, const uint32_t* window) const {
  float sum = 0;
  for (size_t i = 0; i < pairs.size(); ++i) {
    sum += pairs[i].vote(window);
    const auto verdict = Band{lowerThresholds_[i], upperThresholds_[i]}.judge(sum);
    if (!verdict.staysOpen) return verdict.score;
  }
  return undecidedScore(sum);
}

void krf_DbfCentipede::scoreRow(Pairs pairs, const uint32_t* window, std::span<const int32_t> xs,
                                float* scores) const {
  krf_OpenWindows open(xs, 0, scores);
  float votes[krf_WindowRow::maxWindows];
  for (size_t i = 0; i < pairs.size() && !open.empty(); ++i) {
    krf_sumVotes(pairs.subspan(i, 1), window, open.xs(), votes);
    const Band band = {lowerThresholds_[i], upperThresholds_[i]};
    open.passStage([&](size_t k, float sum) { return band.judge(sum + votes[k]); });
  }
  open.finish(undecidedScore);
}

void krf_DbfCentipede::fields(kbs_FieldIo& io) {
  io.version(100);
  pairFields(io);
  io("uth arr = ", upperThresholds_);
  io("lth arr = ", lowerThresholds_);
  krt_require(upperThresholds_.size() >= pairCount() && lowerThresholds_.size() >= pairCount());
}

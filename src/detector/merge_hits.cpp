/*
 * Turns groups of overlapping hits into single detections. The overlap search lists the member
 * indices group by group; for each group that is large enough, the strongest hit is found first,
 * because the outlier tests and the roll are measured against it. A second pass adds up the hits
 * that pass these tests, weighted by activity, and the division comes at the end. The activity is
 * squashed only after the merging, so the weights are the raw ones.
 */
#include "detector/merge_hits.h"

#include <span>

#include "detector/angles.h"
#include "kernel/basic/squash.h"
#include "tensor/float2d_vec.h"

namespace {

// Brings the summed activities of a group, which run into the tens of thousands, into the range
// where the squashing function tells them apart.
constexpr double activityScale = 0.0001;

kts_Float2DVec scaled(kts_Float2DVec vector, float factor) { return vector *= factor; }

// Averaging logarithms gives the geometric mean: scales 1 and 4 of equal activity merge to 2, not
// 2.5. The scale must be above 0.
float logScale(const qde_DetInfo& hit) { return float(std::log(double(hit.uls.z))); }

// The weighted sums over a group. Rolls count from that of the strongest hit, so that a group on
// both sides of 180 degrees does not average to 0.
class GroupMean {
 public:
  // Keeps references to `param` and `strongest`, which must outlive this object. `channels` must
  // be greater than every gdx that is added, since gdx indexes the votes.
  GroupMean(const qde_MergeParam& param, int32_t width, int32_t height,
            const qde_DetInfo& strongest, int32_t channels)
      : param_(param),
        width_(float(width)),
        halfWindow_(0.5f * float(width), 0.5f * float(height)),
        strongest_(strongest),
        votes_(channels) {}

  void addUnlessOutlier(const qde_DetInfo& hit) {
    const float rollOffset = qde_reduceAngle(hit.roll - strongest_.roll);
    // The distance limit grows with the hit's own scale: a window width of 20, a deviation of 0.5
    // and a scale of 2 allow 20 pixels. The strongest hit differs from itself by 0, so it passes
    // unless a limit is negative.
    if (std::fabs(rollOffset) > param_.outlierRollDev ||
        std::fabs(logScale(hit) - logScale(strongest_)) > param_.outlierLogScaleDev ||
        (centre(hit) - centre(strongest_)).norm() > width_ * param_.outlierCenterDev * hit.uls.z)
      return;
    activity_ += hit.act;
    tilt_ += hit.tilt * hit.act;
    pan_ += hit.pan * hit.act;
    rollOffset_ += rollOffset * hit.act;
    centre_ += scaled(centre(hit), hit.act);
    logScale_ += logScale(hit) * hit.act;
    hits_ += hit.hit;
    ++votes_[hit.gdx];
  }

  qde_DetInfo result() const {
    // Without positive activity the weight is 0 instead of a division by zero. Tilt and pan then
    // become 0, the scale 1 and the roll that of the strongest hit.
    const float invWeight = activity_ > 0 ? float(1.0 / activity_) : 0;
    const float scale = float(std::exp(double(logScale_ * invWeight)));
    // Goes back from the mean centre to a corner at the mean scale: with a width of 20, a centre
    // at 50 and a scale of 2, the corner lies at 30.
    const kts_Float2DVec corner = scaled(centre_, invWeight) - scaled(halfWindow_, scale);
    const float roll = qde_reduceAngle(rollOffset_ * invWeight + strongest_.roll);
    // max_element returns the first maximum, so a tie goes to the lowest channel.
    const int32_t channel =
        int32_t(std::max_element(votes_.begin(), votes_.end()) - votes_.begin());
    return {{corner.x, corner.y, scale},
            activity_,
            tilt_ * invWeight,
            pan_ * invWeight,
            roll,
            channel,
            hits_};
  }

 private:
  kts_Float2DVec centre(const qde_DetInfo& hit) const {
    return kts_Float2DVec(hit.uls.x, hit.uls.y) + scaled(halfWindow_, hit.uls.z);
  }

  const qde_MergeParam& param_;
  const float width_;
  const kts_Float2DVec halfWindow_;
  const qde_DetInfo& strongest_;

  float activity_ = 0;
  float tilt_ = 0;
  float pan_ = 0;
  float rollOffset_ = 0;
  float logScale_ = 0;
  kts_Float2DVec centre_;
  int32_t hits_ = 0;
  krt_TmplArr<int32_t> votes_;
};

}  // namespace

qde_DetInfo qde_mergeDetections(const qde_MergeParam& param, int32_t width, int32_t height,
                                const qde_DetInfoArr& hits, const kbs_IntArr& members,
                                int32_t first, int32_t count) {
  // Subtracting `first` instead of adding it to `count` keeps the test from overflowing.
  krt_require(first >= 0 && count > 0 && count <= members.size() - first);
  const std::span<const int32_t> group(members.data() + first, size_t(count));
  int32_t strongest = group[0], lastChannel = 0;
  for (const int32_t member : group) {
    krt_require(hits[member].gdx >= 0);
    if (hits[member].act > hits[strongest].act) strongest = member;
    lastChannel = std::max(lastChannel, hits[member].gdx);
  }
  GroupMean mean(param, width, height, hits[strongest], lastChannel + 1);
  for (const int32_t member : group) mean.addUnlessOutlier(hits[member]);
  return mean.result();
}

void qde_mergeHits(const qde_MergeParam& param, int32_t width, int32_t height,
                   const qde_DetInfoArr& hits, int32_t minHits, qde_DetInfoArr& out) {
  kbs_IntArr members, groupSizes;
  hits.groupOverlaps(param.overlapThr, width, height, members, groupSizes);
  // Emptied while `hits` is still needed below, so `out` must not be the same array.
  out.setSize(0);
  int32_t first = 0;
  for (const int32_t size : groupSizes) {
    if (size >= minHits) {
      qde_DetInfo merged = qde_mergeDetections(param, width, height, hits, members, first, size);
      // A summed activity of 20000 reaches the squashing function as 2.
      merged.act = float(kbs_squash(activityScale * merged.act));
      out.append(merged);
    }
    // Groups that are too small still occupy their places in `members`, so they must be stepped
    // over too.
    first += size;
  }
}

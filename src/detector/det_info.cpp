/*
 * Thins out or groups overlapping detections, held as a list of records or as parallel arrays.
 * Each variant wraps its storage in small callbacks and hands them to the greedy routines, which
 * see only places. Suppression swaps the survivors to the front and then cuts the list; grouping
 * leaves the records alone and permutes a list of indices instead.
 */
#include "detector/det_info.h"

#include <algorithm>
#include <utility>

#include "detector/greedy_suppression.h"
#include "detector/record_list.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qde_DetInfo, kbs_Object);
KBS_CLASS(qde_DetInfoArr, kbs_Object);

namespace {

template <class... Extra>
int32_t suppressInArrays(const qde_OverlapTest& overlap, kts_Float3DVecArr& corners,
                         kbs_FloatArr& acts, Extra&... extra) {
  const int32_t size = corners.size();
  // Longer arrays pass; only their first `size` entries are looked at.
  krt_require(acts.size() >= size && (... && (extra.size() >= size)));
  // The shared area can't exceed the smaller window, so nothing would be suppressed. The arrays
  // then keep their order and length.
  if (overlap.threshold >= 1) return size;
  const int32_t count = qde_suppressGreedily(
      size, [&](int32_t i) { return acts[i]; },
      [&](int32_t i) { return overlap.reach(corners[i]); },
      [&](int32_t i, int32_t j) {
        std::swap(corners[i], corners[j]);
        std::swap(acts[i], acts[j]);
        (std::swap(extra[i], extra[j]), ...);
      },
      [&](int32_t kept, int32_t other) { return overlap(corners[kept], corners[other]); });
  corners.resize(count);
  acts.resize(count);
  (extra.resize(count), ...);
  return count;
}

}  // namespace

void qde_DetInfo::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("uls =  ", uls);
  io("tilt = ", tilt);
  io("pan =  ", pan);
  io("roll = ", roll);
  io("act =  ", act);
  io("gdx =  ", gdx);
  io("hit =  ", hit);
}

void qde_DetInfoArr::fields(kbs_FieldIo& io) { qde_listFields<qde_DetInfo>(io, *this); }

kbs_IntArr qde_DetInfoArr::sortByAct(kbs_SortOrder direction) const {
  kbs_FloatArr acts(size());
  std::transform(begin(), end(), acts.begin(), [](const qde_DetInfo& info) { return info.act; });
  return acts.sortIndexed(acts, direction);
}

int32_t qde_DetInfoArr::keepHits(int32_t minHits) {
  const auto tooFew = [&](const qde_DetInfo& info) { return info.hit < minHits; };
  // The records that stay keep their order, because remove_if only closes the gaps.
  resize(int32_t(std::remove_if(begin(), end(), tooFew) - begin()));
  return size();
}

int32_t qde_DetInfoArr::suppressOverlaps(float threshold, int32_t width, int32_t height) {
  return suppress(threshold, width, height, false);
}

int32_t qde_DetInfoArr::suppressOverlapsSamePose(float threshold, int32_t width, int32_t height) {
  return suppress(threshold, width, height, true);
}

int32_t qde_DetInfoArr::suppress(float threshold, int32_t width, int32_t height,
                                 bool samePoseOnly) {
  if (threshold >= 1) return size();
  const qde_OverlapTest overlap = {threshold, width, height};
  // This pointer holds during the search because records are only swapped in place; the resize
  // runs after it.
  qde_DetInfo* const records = data();
  const auto absorbs = [&](int32_t keptPlace, int32_t otherPlace) {
    qde_DetInfo& kept = records[keptPlace];
    const qde_DetInfo& other = records[otherPlace];
    // The angles are compared exactly, so even a slightly different tilt or pan keeps a record
    // from being absorbed.
    if (samePoseOnly && (other.tilt != kept.tilt || other.pan != kept.pan)) return false;
    if (!overlap(kept.uls, other.uls)) return false;
    // Hits 3 and 2 become 5. A record of another gdx or roll is still removed, but its hits are
    // not counted. Unsigned addition wraps where signed overflow would be undefined.
    if (other.gdx == kept.gdx && other.roll == kept.roll)
      kept.hit = int32_t(uint32_t(kept.hit) + uint32_t(other.hit));
    return true;
  };
  resize(qde_suppressGreedily(
      size(), [&](int32_t i) { return records[i].act; },
      [&](int32_t i) { return overlap.reach(records[i].uls); },
      [&](int32_t i, int32_t j) { std::swap(records[i], records[j]); }, absorbs));
  return size();
}

int32_t qde_DetInfoArr::groupOverlaps(float threshold, int32_t width, int32_t height,
                                      kbs_IntArr& order, kbs_IntArr& groupSizes) const {
  // A high threshold gets no early return here: order and groupSizes must be filled even when
  // every record forms its own group.
  const qde_OverlapTest overlap = {threshold, width, height};
  const auto record = [&](int32_t place) -> const qde_DetInfo& { return (*this)[order[place]]; };
  order.setSize(size());
  // Starts as 0, 1, 2 and so on; the swaps then exchange indices only, which lets this method be
  // const.
  order.setIndexSequence(kbs_ASCENDING);
  qde_groupGreedily(
      size(), [&](int32_t i) { return record(i).act; },
      [&](int32_t i) { return overlap.reach(record(i).uls); },
      [&](int32_t i, int32_t j) { std::swap(order[i], order[j]); },
      [&](int32_t leader, int32_t other) { return overlap(record(leader).uls, record(other).uls); },
      groupSizes);
  // Order 2, 0, 1 with sizes 2, 1 means that record 2 leads record 0, and record 1 stands alone.
  return groupSizes.size();
}

int32_t qde_suppressOverlappingWindows(float threshold, int32_t width, int32_t height,
                                       kts_Float3DVecArr& corners, kbs_FloatArr& acts) {
  return suppressInArrays({threshold, width, height}, corners, acts);
}

int32_t qde_suppressOverlappingWindows(float threshold, int32_t width, int32_t height,
                                       kts_Float3DVecArr& corners, kbs_FloatArr& acts,
                                       kbs_FloatArr& extra) {
  return suppressInArrays({threshold, width, height}, corners, acts, extra);
}

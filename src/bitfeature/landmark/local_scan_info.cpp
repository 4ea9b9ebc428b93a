/*
 * Keeps the windows of one scan node that are still in the running, together with the best one.
 * Indices and activities are parallel lists. During a level a rejected index is only marked, so
 * candidate numbers stay valid for the caller's loop; selectCandidates then closes the gaps in
 * both lists.
 */
#include "bitfeature/landmark/local_scan_info.h"

#include <limits>

#include "bitfeature/landmark/local_scanner.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qbf_LocalScanInfo, kbs_Object);

static constexpr int32_t rejected = -1;

void qbf_LocalScanInfo::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("idx arr =  ", idxArr);
  io("act arr =  ", actArr);
  io("best idx = ", bestIdx);
  io("best act = ", bestAct);
  io("best lvl = ", bestLvl);
  io("levels =   ", levels);
  io("best pos = ", bestPos);
  io("weighted best position = ", weightedBestPosition);
}

void qbf_LocalScanInfo::reset() {
  idxArr.setSize(0);
  actArr.setSize(0);
  bestIdx = 0;
  // So low that the first window becomes the best one even with a negative activity.
  bestAct = std::numeric_limits<float>::lowest();
  bestLvl = 0;
  levels = 1;
}

void qbf_LocalScanInfo::addCandidate(int32_t index, float activity) {
  if (activity > 0) {
    idxArr.append(index);
    actArr.append(activity);
  }
  if (activity > bestAct) {
    bestAct = activity;
    bestIdx = index;
    bestLvl = 0;
  }
}

void qbf_LocalScanInfo::rateCandidate(int32_t level, int32_t candidate, float activity) {
  // A deeper level wins outright: 0.9 from level 0 gives way to 0.2 from level 1.
  if (level > bestLvl || activity > bestAct) {
    bestAct = activity;
    bestIdx = idxArr[candidate];
    bestLvl = level;
  }
  if (activity <= 0) idxArr[candidate] = rejected;
}

void qbf_LocalScanInfo::dropRejected() {
  krt_require(actArr.size() >= idxArr.size());
  int32_t kept = 0;
  for (int32_t i = 0; i < idxArr.size(); ++i) {
    if (idxArr[i] == rejected) continue;
    idxArr[kept] = idxArr[i];
    actArr[kept++] = actArr[i];
  }
  idxArr.resize(kept);
  actArr.resize(kept);
}

void qbf_LocalScanInfo::selectCandidates(int32_t level, const qbf_LocalScanner& scanner) {
  if (level > 0) dropRejected();
  levels = level + 1;
  if (weightedBestPosition && idxArr.size() > 0)
    bestAct = scanner.weightedPosition(idxArr, actArr, bestPos);
  else
    bestPos = scanner.centreOf(bestIdx);
}

float qbf_LocalScanInfo::activity() const {
  if (bestAct > 0 || levels == 0) return bestAct;
  // After three levels, a best activity of -0.4 gives (-0.4 + 0 + 1) / 3 - 1 = -0.8 if level 0 was
  // the deepest reached, and about -0.47 if it was level 1.
  return float((double(bestAct + float(bestLvl)) + 1) / levels - 1);
}

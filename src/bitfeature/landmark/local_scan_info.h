// The candidate windows of one scan node while level after level filters them:
//
//   reset, addCandidate for each window, selectCandidates(0), and for each further level
//   rateCandidate for each candidate and selectCandidates(level).
#pragma once

#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "tensor/float2d_vec.h"

class qbf_LocalScanner;

class qbf_LocalScanInfo : public kbs_ObjectImpl<qbf_LocalScanInfo, kbs_Object> {
 public:
  kbs_IntArr idxArr;    // the scanner's position indices; -1 once this level has rejected one
  kbs_FloatArr actArr;  // what level 0 gave them
  // The best window of the deepest level that was reached, which need not have passed it.
  int32_t bestIdx = 0;
  float bestAct = -1.0f;
  int32_t bestLvl = 0;
  int32_t levels = 0;      // scanned so far
  kts_Float2DVec bestPos;  // a window's centre, in pixels
  // Takes position and activity from all candidates that are left, not from the best one.
  bool weightedBestPosition = false;

  void reset();
  // A window stays a candidate while its activities are above 0.
  void addCandidate(int32_t index, float activity);
  void rateCandidate(int32_t level, int32_t candidate, float activity);
  // Ends a level. The scanner must still have the region and phase of the indices.
  void selectCandidates(int32_t level, const qbf_LocalScanner& scanner);

  // For a node that was not found: the later it was lost, the nearer to 0.
  float activity() const;
  const kts_Float2DVec& position() const { return bestPos; }

  void fields(kbs_FieldIo& io);

 private:
  void dropRejected();
};

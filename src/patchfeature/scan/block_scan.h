// Judges the windows of a scanner's current scale: all of them, or only the blocks around those
// points of a coarse grid at which a cheap pre feature has fired.
#pragma once

#include <span>

#include "detector/det_info.h"
#include "patchfeature/scan/sat_scanner.h"

// A feature, and what its detections are to say.
struct qpf_ScanChannel {
  const qpf_Feature* feature;
  float weight = 1;  // of the reported activity
  float tilt = 0;
  float pan = 0;
  float roll = 0;
  int32_t gdx = 0;
};

struct qpf_PreScan {
  // Without a feature, or with a stride below 2, all windows are judged.
  const qpf_Feature* feature = nullptr;
  int32_t stride = 1;
  float threshold = 0;  // which the feature's activity must exceed
  qpf_Size patchSize;   // the grid ends where such a patch has no room
};

class qpf_BlockScan {
 public:
  // Appends the windows with an activity of 0 or more to `hits`: block by block, row by row within
  // a block, and channel by channel at one position. A window replaces `best` when its activity,
  // before it is weighted, is larger than that record's.
  void run(const qpf_SatScanner& scanner, const qpf_PreScan& preScan,
           std::span<const qpf_ScanChannel> channels, float contrastThreshold, qde_DetInfoArr& hits,
           qde_DetInfo& best);

 private:
  class Pass;

  qpf_WindowBatch gridPoints_;
  qpf_WindowBatch windows_;
  krt_TmplArr<float> gridActivities_;
  krt_TmplArr<float> activities_;  // channel after channel
};

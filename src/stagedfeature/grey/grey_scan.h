// The scan of both grey face detectors: every scale of a region, window by window, to a list of
// hits. Its buffers serve one picture after the other.
#pragma once

#include <span>

#include "detector/det_info.h"
#include "stagedfeature/grey/lane_scan.h"

class qlf_GreyScan final : private qsf_HitSink<qlf_GreyFamily> {
 public:
  // The channels must stay as they are until the next call. Without a main channel nothing is
  // scanned.
  void setChannels(const qlf_ScanChannels& channels);
  const qlf_GreyChannels& mainChannels() const { return *channels_.main; }

  struct Task {
    const kim_ByteImage& image;
    kts_IntRect region;                       // within the image; nothing is scanned if it is empty
    std::span<const kts_IntRect> exclusions;  // in the image; windows that touch one are left out
    float minScale;
    float maxScale;  // below 0: no limit
    bool inLanes;    // false keeps to the plain loop, which gives the same results
  };
  void run(const qlf_GreyScanParam& param, const Task& task);

  // Both count from the corner of the region. A record's gdx is its main channel.
  const qde_DetInfoArr& hits() const { return hits_; }     // in scan order
  const qde_DetInfo& bestWindow() const { return best_; }  // accepted or not

 private:
  void placeExclusions(const Task& task);
  void scanScale(bool inLanes);
  void scanRow(int32_t y);
  void addHit(const qlf_Patch& window, const qlf_Opinion& verdict, const qlf_Specs& specs,
              int32_t channelIndex) override;

  qlf_GreyScanParam param_;
  qlf_ScanChannels channels_;
  qlf_ScanGrid grid_;
  qlf_ScanPyramid pyramid_;
  qlf_LaneScan lanes_;
  qde_DetInfoArr hits_;
  qde_DetInfo best_;
};

// What the two grey face detectors share: all but how they come by their channels. `detect` always
// gives a record; when there is no face, it is the best window with activity -1.
#pragma once

#include "kernel/basic/scratch.h"
#include "stagedfeature/grey/grey_scan.h"
#include "stagedfeature/grey/roll_refiner.h"
#include "stagedfeature/staged_detector.h"

class qlf_GreyDetector : public qsf_StagedDetector {
 public:
  qlf_GreyScanParam scanParam;
  bool rollRefinement = true;
  int32_t refId1 = 0;  // the two nodes whose distance is the size of a face
  int32_t refId2 = 0;

  bool scanInLanes = true;  // Tests and benchmarks compare with the plain loop; it is not stored.

  int32_t patchWidth() const override { return scanParam.patchSize.width; }
  int32_t patchHeight() const override { return scanParam.patchSize.height; }

  // The accepted windows of the last picture, counted from the corner of its region.
  const qde_DetInfoArr& hits() const { return work_->scan.hits(); }

 protected:
  struct Preparation {
    qlf_ScanChannels channels;
    float minScale = -1;
    float maxScale = -1;  // below 0: no limit
    int32_t minHits = -1;
  };
  // Runs before the first picture, and again after reading, assignment and `unprepare`.
  virtual Preparation prepare() = 0;
  void unprepare() override { work_->prepared = false; }
  virtual std::span<const kts_IntRect> exclusions() const { return {}; }

  float refDistance() const;  // fatal unless both nodes are there and apart

  int32_t detectInGrey(const kim_ByteImage& image, const kts_IntRect& region,
                       qde_DetInfoArr& out) override;

 private:
  struct Work {
    bool prepared = false;
    Preparation preparation;
    qlf_GreyScan scan;
    qlf_RollRefiner refiner;
  };

  kbs_Scratch<Work> work_;
};

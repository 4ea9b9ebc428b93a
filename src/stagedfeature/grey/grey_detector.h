// What the two grey face detectors share: all but how they come by their channels. `detect` always
// gives a record; when there is no face, it is the best window with activity -1.
#pragma once

#include "detector/detector.h"
#include "detector/merge_hits.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"
#include "stagedfeature/grey/grey_scan.h"
#include "stagedfeature/grey/roll_refiner.h"

class GreyDetector : public qde_Detector {
 public:
  GreyScanParam scanParam;
  qde_MergeParam mergeParam;
  bool rollRefinement = true;
  kbs_ObjectRef referenceGraph;  // a kgp_SpatialGraph, in pixels of the window
  int32_t refId1 = 0;            // the two nodes whose distance is the size of a face
  int32_t refId2 = 0;
  kbs_ObjectRef panMap;  // both optional, of class qlf_AngleMap
  kbs_ObjectRef tiltMap;

  bool scanInLanes = true;  // Tests and benchmarks compare with the plain loop; it is not stored.

  int32_t patchWidth() const override { return scanParam.patchSize.width; }
  int32_t patchHeight() const override { return scanParam.patchSize.height; }
  using qde_Detector::refGraph;
  const kgp_SpatialGraph& refGraph() const override;
  using qde_Detector::graphOf;
  bool graphOf(const qde_DetInfo& info, kgp_SpatialGraph& graph) override;

  // The accepted windows of the last picture, counted from the corner of its region.
  const qde_DetInfoArr& hits() const { return work_->scan.hits(); }

 protected:
  static constexpr float smallestScale = 0.2f;

  // A setting that stays with its object: it is neither copied nor assigned.
  template <class T>
  struct Own {
    T value = T();

    Own() = default;
    Own(const Own&) {}
    Own& operator=(const Own&) { return *this; }
  };

  struct Preparation {
    ScanChannels channels;
    float minScale = -1;
    float maxScale = -1;  // below 0: no limit
    int32_t minHits = -1;
  };
  // Runs before the first picture, and again after reading, assignment and `unprepare`.
  virtual Preparation prepare() = 0;
  void unprepare() { work_->prepared = false; }
  virtual std::span<const kts_IntRect> exclusions() const { return {}; }

  float refDistance() const;  // fatal unless both nodes are there and apart
  static int32_t wholeSensitivity(float value);

  int32_t detectInGrey(const kim_ByteImage& image, const kts_IntRect& region,
                       qde_DetInfoArr& out) override;

 private:
  struct Work {
    bool prepared = false;
    Preparation preparation;
    GreyScan scan;
    RollRefiner refiner;
  };

  void mapAngles(qde_DetInfo& face) const;

  kbs_Scratch<Work> work_;
};

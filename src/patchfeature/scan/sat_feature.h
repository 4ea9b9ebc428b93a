// The face classifier that the integral-image detectors run on one scale: a cheap pre feature on a
// coarse grid, then the main feature where that has fired, for every roll that is asked for.
#pragma once

#include "kernel/basic/object_arr.h"
#include "kernel/basic/scratch.h"
#include "patchfeature/scan/block_scan.h"
#include "patchfeature/scan/roll_bins.h"

class qpf_SatFeature : public kbs_ObjectImpl<qpf_SatFeature, qpf_Feature> {
 public:
  int32_t preScanStride = 1;  // no pre scan below 2
  float preScanActivity = 0;  // which the pre feature must exceed
  kbs_ObjectRef graph;        // optional: the landmarks in the patch
  // Both hold one feature for upright faces, or both a collection of n for the rolls k * 90 / n.
  kbs_ObjectRef preFeature;
  kbs_ObjectRef mainFeature;
  kbs_ObjectRef rollEstimator;  // optional; refines the roll that a collection has found

  int32_t patchWidth() const override;
  int32_t patchHeight() const override;
  bool hasRefGraph() const override { return bool(graph); }
  const kgp_SpatialGraph& refGraph() const override;
  bool hasRollSteps() const override;
  // With a collection it acts on the features of the current roll range, and holds for that range.
  void mirrorLeftRight() override;

  // Replaces `out` by the merged detections of the scanner's current scale, and `best` by any
  // window that is stronger. Without a collection, any roll range but (0, 0) is fatal.
  void scan(const qpf_SatScanner& scanner, float rollStart, float rollWidth, float overlapThreshold,
            float contrastThreshold, qde_DetInfoArr& out, qde_DetInfo& best);
  void compactFeatures();

  void fields(kbs_FieldIo& io);

 private:
  // The features for one roll. They are the stored ones, or turned copies of them.
  struct Variant {
    float roll;
    krt_TmplPtr<qpf_Feature> pre;
    krt_TmplPtr<qpf_Feature> main;
  };
  struct Work {
    bool prepared = false;
    std::vector<Variant> variants;
    qpf_BlockScan blockScan;
  };

  int32_t rollSteps() const;
  void prepare();

  qpf_RollRange rollRange_;
  kbs_Scratch<Work> work_;
};

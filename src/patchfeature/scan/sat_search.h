// The work of the two integral-image detectors: the scan over all scales, and the merging and
// rating of what it has found.
#pragma once

#include "kernel/basic/object_arr.h"
#include "patchfeature/scan/block_scan.h"
#include "patchfeature/scan/roll_bins.h"
#include "patchfeature/scan/sat_detector_settings.h"

class qpf_SatSearch {
 public:
  qpf_SatSearch() = default;
  // Nothing is copied. A detector that is assigned to keeps only its roll range and its buffers.
  qpf_SatSearch(const qpf_SatSearch&) {}
  qpf_SatSearch& operator=(const qpf_SatSearch&);

  bool prepared = false;   // the detector has set up the scanner and the features
  kbs_ObjectArr features;  // those to scan with, mostly shared with the settings

  void forgetModel();
  // Puts the default scales in force where none are set, and hands the settings to the scanner.
  void setUpScanner(qpf_SatDetectorSettings& settings);
  // Compacts the rectangle features inside the two-stage and pose features, if the settings say so.
  void compactFeatures(const qpf_SatDetectorSettings& settings);
  // False, and upright faces only, when the feature has no roll steps.
  bool setRollRange(const qpf_SatDetectorSettings& settings, const qpf_RollRange& range);
  // The feature's own graph, or else for the first one that of the settings. Fatal otherwise.
  const kgp_SpatialGraph& refGraph(const qpf_SatDetectorSettings& settings, int32_t feature) const;
  void releaseBuffers();

  // Both replace `out` by the detections, with activities from -1 to 1. When there is none, it
  // holds the strongest window with a negative activity. The first scans with all features and
  // reports their index as gdx; the second keeps different poses apart.
  int32_t detect(const qpf_SatDetectorSettings& settings, const kim_ByteImage& image,
                 const kts_IntRect& region, qde_DetInfoArr& out);
  int32_t detectPose(const qpf_SatDetectorSettings& settings, int32_t feature,
                     const kim_ByteImage& image, const kts_IntRect& region, qde_DetInfoArr& out);

 private:
  template <class ScanScale>
  void forEachScale(const qpf_SatDetectorSettings& settings, const kim_ByteImage& image,
                    const kts_IntRect& region, const ScanScale& scanScale);
  void scanScale(qpf_Feature& feature, float overlapThreshold, float contrastThreshold);
  int32_t finish(int32_t hitLimit, qde_DetInfoArr& out);

  qpf_RollRange rollRange_;
  qpf_SatScanner scanner_;
  qpf_BlockScan blockScan_;
  qde_DetInfoArr scaleHits_;  // of one feature at one scale
  qde_DetInfo best_;
  kts_Int2DVec origin_;  // of the scanned region
};

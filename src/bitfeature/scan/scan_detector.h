// The face detector that scans whole pictures with bit features (chain_scan.h). It reports only
// into parallel arrays: the forms of `detect` that fill records are fatal.
#pragma once

#include "bitfeature/scan/chain_scan.h"
#include "bitfeature/scan/detector.h"
#include "bitfeature/scan/scanner.h"

class qbf_ScanDetector : public kbs_ObjectImpl<qbf_ScanDetector, qbf_Detector> {
 public:
  const qbf_ScanSettings& settings() const { return settings_; }

  int32_t patchWidth() const override { return settings_.windowWidth(); }
  int32_t patchHeight() const override { return settings_.windowHeight(); }
  using qbf_Detector::refGraph;
  const kgp_SpatialGraph& refGraph() const override;  // fatal without one
  void setRange(float minDistance, float maxDistance) override;

  using qbf_Detector::detect;
  int32_t detect(const kim_ByteImage& image, kts_Float3DVecArr& windows,
                 kbs_FloatArr& activities) override;
  // Later scans start at the scale of the first candidate, until the range is set again.
  int32_t verify(const kim_ByteImage& image, const kts_Float3DVecArr& candidates,
                 kts_Float3DVecArr& windows, kbs_FloatArr& activities) override;

  void fields(kbs_FieldIo& io);

 private:
  qbf_ChainScan prepare(kts_Float3DVecArr& windows, kbs_FloatArr& activities);

  qbf_ScanSettings settings_;

  struct Work {
    bool prepared = false;
    qbf_Scanner scanner;
    qbf_ChainScan::Candidates candidates;
  };
  kbs_Scratch<Work> work_;
};

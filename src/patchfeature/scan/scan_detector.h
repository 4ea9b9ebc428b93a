// The bit-feature scan (bitfeature/scan/chain_scan.h), after which a patch feature may judge the
// grey pixels of the windows that are left. It reports only into parallel arrays, as qbf_Detector
// describes them: the forms of `detect` that fill records are fatal.
#pragma once

#include "bitfeature/scan/chain_scan.h"
#include "detector/detector.h"
#include "patchfeature/scan/scanner.h"

class qbf_ScanDetector;

class qpf_ScanDetector : public kbs_ObjectImpl<qpf_ScanDetector, qde_Detector> {
 public:
  kbs_Object& copy(const kbs_Object& other) override;  // also from a qbf_ScanDetector
  qpf_ScanDetector& assign(const qpf_ScanDetector& other);
  // Without its range, and without a patch feature.
  qpf_ScanDetector& assignFromBitDetector(const qbf_ScanDetector& other);

  int32_t patchWidth() const override { return settings_.windowWidth(); }
  int32_t patchHeight() const override { return settings_.windowHeight(); }
  using qde_Detector::refGraph;
  const kgp_SpatialGraph& refGraph() const override;  // fatal without one
  void setRange(float minDistance, float maxDistance) override;

  // The best guess has the plain activity that the last feature gave it.
  using qde_Detector::detect;
  int32_t detect(const kim_ByteImage& image, kts_Float3DVecArr& windows, kbs_FloatArr& acts);
  // As that of qbf_ScanDetector; the patch feature takes no part.
  int32_t verify(const kim_ByteImage& image, const kts_Float3DVecArr& candidates,
                 kts_Float3DVecArr& windows, kbs_FloatArr& acts);

  void fields(kbs_FieldIo& io);

 private:
  class Scan;
  void prepare();

  qbf_ScanSettings settings_;
  kbs_ObjectRef patchFeature_;  // optional: a qpf_Feature

  struct Work {
    bool prepared = false;
    qpf_Scanner scanner;
    qbf_ChainScan::Candidates candidates;
  };
  kbs_Scratch<Work> work_;
};

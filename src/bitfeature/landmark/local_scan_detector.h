// Takes the best window of each scan node on one bit image. The nodes that were found, and at least
// the better half, then pull the reference graph onto the face.
#pragma once

#include "bitfeature/landmark/scan_node_detector.h"
#include "bitfeature/scan/scanner.h"

class qbf_LocalScanDetector : public kbs_ObjectImpl<qbf_LocalScanDetector, qbf_ScanNodeDetector> {
 public:
  // A start graph that gives no sensible work image comes back as it is, with confidence 0.
  float locate(const kim_ByteImage& image, const kgp_SpatialGraph& in,
               kgp_SpatialGraph& out) override;

  void fields(kbs_FieldIo& io);

 private:
  void scanNodes(const kim_ByteImage& workImage);

  kbs_Scratch<qbf_Scanner> scanner_;
};

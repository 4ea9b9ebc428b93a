// The scanner of qpf_ScanDetector. Beside the bit image it keeps the grey image of each scale, in
// a border of zeros, so that bit features and patch features can judge the same window.
#pragma once

#include "bitfeature/scan/pyramid_scanner.h"

class qpf_Scanner : public kbs_ObjectImpl<qpf_Scanner, qbf_PyramidScanner> {
 public:
  qpf_Scanner& assign(const qpf_Scanner& other);  // the parameters only

  // As large as the bit image, so a window's index is the offset of its first pixel.
  const kim_ByteImage& greyImage() const { return *grey_; }
  int32_t windowIndex(const kts_Float2DVec& corner) const { return indexOf(corner); }

  void fields(kbs_FieldIo& io);

 private:
  void beginScale() override { buildGreyImage(); }
  void buildGreyImage();
  const uint8_t* sampleRow(int32_t y) override;

  kbs_Scratch<kim_ByteImage> grey_;
};

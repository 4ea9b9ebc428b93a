// The scanner of the bit-feature detectors. It keeps no grey image of a scale, only one row.
#pragma once

#include "bitfeature/scan/pyramid_scanner.h"

class qbf_Scanner : public kbs_ObjectImpl<qbf_Scanner, qbf_PyramidScanner> {
 public:
  void fields(kbs_FieldIo& io);

 private:
  void beginScale() override;
  const uint8_t* sampleRow(int32_t y) override;

  kbs_Scratch<std::vector<uint8_t>> row_;
};

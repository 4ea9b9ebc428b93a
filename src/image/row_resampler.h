// One row of a bilinear resampling in 16.16 fixed point: first between two source rows, to 64ths
// of a grey level, then between two columns. Both steps round down.
#pragma once

#include <cstdint>
#include <vector>

class kim_RowResampler {
 public:
  // Sample x lies at x * step / 65536, which must be inside the source row; the step is at most 2
  // pixels. The last source column is its own right neighbour.
  void prepare(int32_t sourceWidth, uint32_t step, int32_t width);
  // `fraction` is the weight of the lower row in 65536ths.
  void resample(const uint8_t* upper, const uint8_t* lower, uint16_t fraction, uint8_t* out) const;

  // Sixteen neighbouring samples. Each half of them takes its pixels from 16 source bytes.
  struct Block {
    uint8_t pairs[32];  // where each sample's left and right pixel lie in these bytes
    uint16_t fractions[16];
    int32_t sources[2];  // for each half, the column of the first of its 16 bytes
    int32_t firstSample;
  };

 private:
  Block blockAt(int32_t firstSample) const;

  std::vector<Block> blocks_;
  int32_t samplesInBlocks_ = 0;
  int32_t sourceWidth_ = 0;
  uint32_t step_ = 0;
  int32_t width_ = 0;
};

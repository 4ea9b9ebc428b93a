// Cosines of even frequency are symmetric about the middle of a row, those of odd frequency
// antisymmetric. So the tables hold the first four samples only, and half of the products are
// saved.
#include "featurevector/pretemplate/block_transform.h"

namespace {

constexpr int32_t side = qpt_BLOCK_SIDE;
constexpr int32_t half = side / 2;

// By frequency and sample, in 1/256, except for the plain sum.
constexpr int32_t forwardWeights[side][half] = {
    {1, 1, 1, 1},           {251, 213, 142, 50},  {236, 98, -98, -236}, {213, -50, -251, -142},
    {181, -181, -181, 181}, {142, -251, 50, 213}, {98, -236, 236, -98}, {50, -142, 213, -251}};

// By sample and frequency, in 1/256.
constexpr int32_t inverseWeights[half][side] = {{32, 62, 59, 53, 45, 35, 24, 12},
                                                {32, 53, 24, -12, -45, -62, -59, -35},
                                                {32, 35, -24, -62, -45, 12, 59, 53},
                                                {32, 12, -59, -35, 45, 53, -24, -62}};

int32_t rounded(uint32_t sum) { return int32_t(sum + 128) >> 8; }

void forwardRow(const int32_t* in, int32_t* out, int32_t outStride) {
  uint32_t folded[2][half];  // for even and for odd frequencies
  for (int32_t n = 0; n < half; ++n) {
    folded[0][n] = uint32_t(in[n]) + uint32_t(in[side - 1 - n]);
    folded[1][n] = uint32_t(in[n]) - uint32_t(in[side - 1 - n]);
  }
  for (int32_t k = 0; k < side; ++k) {
    uint32_t sum = 0;
    for (int32_t n = 0; n < half; ++n) sum += uint32_t(forwardWeights[k][n]) * folded[k % 2][n];
    out[k * outStride] = k == 0 ? int32_t(sum) : rounded(sum);
  }
}

void inverseRow(const int32_t* in, int32_t* out, int32_t outStride) {
  for (int32_t n = 0; n < half; ++n) {
    uint32_t even = 0, odd = 0;
    for (int32_t k = 0; k < side; k += 2) {
      even += uint32_t(inverseWeights[n][k]) * uint32_t(in[k]);
      odd += uint32_t(inverseWeights[n][k + 1]) * uint32_t(in[k + 1]);
    }
    out[n * outStride] = rounded(even + odd);
    out[(side - 1 - n) * outStride] = rounded(even - odd);
  }
}

// Only the first pass transposes.
template <auto transformRow>
qpt_Block transform(const qpt_Block& in) {
  qpt_Block transposed, out;
  for (size_t row = 0; row < side; ++row) transformRow(&in[side * row], &transposed[row], side);
  for (size_t row = 0; row < side; ++row)
    transformRow(&transposed[side * row], &out[side * row], 1);
  return out;
}

}  // namespace

qpt_Block qpt_forwardTransform(const qpt_Block& samples) { return transform<forwardRow>(samples); }

qpt_Block qpt_inverseTransform(const qpt_Block& coefficients) {
  return transform<inverseRow>(coefficients);
}

// The integer cosine transform of 8 x 8 samples.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

inline constexpr int32_t qpt_BLOCK_SIDE = 8;
inline constexpr int32_t qpt_BLOCK_SIZE = qpt_BLOCK_SIDE * qpt_BLOCK_SIDE;

// Samples lie at 8y + x, but coefficients at 8fx + fy. Coefficient 0 is the sum of the samples.
using qpt_Block = std::array<int32_t, qpt_BLOCK_SIZE>;

// Sums wrap around, which only those of a damaged stream do.
qpt_Block qpt_forwardTransform(const qpt_Block& samples);
qpt_Block qpt_inverseTransform(const qpt_Block& coefficients);

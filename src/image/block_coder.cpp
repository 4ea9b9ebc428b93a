#include "image/block_coder.h"

#include <bit>

static constexpr int32_t side = 4;
static constexpr int32_t pixelsPerBlock = side * side;
static constexpr int32_t maxBytes = 2 + pixelsPerBlock;

// Eight pixels of b bits make b whole bytes, so a block is at most two groups of eight.
static void storeBigEndian(uint64_t value, uint8_t* bytes) {
  for (int i = 0; i < 8; ++i) bytes[i] = uint8_t(value >> (56 - 8 * i));
}
static uint64_t loadBigEndian(const uint8_t* bytes) {
  uint64_t value = 0;
  for (int i = 0; i < 8; ++i) value = value << 8 | bytes[i];
  return value;
}

// Needs room for maxBytes; returns the bytes used.
static int32_t encodeBlock(const uint8_t (&block)[pixelsPerBlock], int32_t count, uint8_t* code) {
  const auto [min, max] = std::minmax_element(block, block + count);
  const uint8_t low = *min;
  const int32_t bits = std::bit_width(unsigned(*max - low));
  code[0] = uint8_t(bits);
  code[1] = low;
  if (bits == 0) return 2;
  for (int32_t group = 0; group < 2; ++group) {
    uint64_t packed = 0;
    for (int32_t i = 8 * group; i < 8 * group + 8; ++i)
      packed = packed << bits | (i < count ? block[i] - low : 0);
    storeBigEndian(packed << (64 - 8 * bits), code + 2 + group * bits);
  }
  return 2 + (count * bits + 7) / 8;
}

static void decodeBlock(const uint8_t* residuals, int32_t bits, uint8_t low,
                        uint8_t (&block)[pixelsPerBlock]) {
  const unsigned mask = (1u << bits) - 1;
  for (int32_t group = 0; group < 2; ++group) {
    const uint64_t packed = loadBigEndian(residuals + group * bits);
    for (int32_t i = 0; i < 8; ++i)
      block[8 * group + i] = uint8_t((unsigned(packed >> (64 - (i + 1) * bits)) & mask) + low);
  }
}

void kim_encodeBlocks(const uint8_t* pixels, int32_t width, int32_t height,
                      krt_TmplArr<uint8_t>& code) {
  const int64_t blocks = (int64_t(width) + side - 1) / side * ((int64_t(height) + side - 1) / side);
  krt_require(blocks <= INT32_MAX / maxBytes);
  code.setSize(int32_t(blocks) * maxBytes);
  int32_t used = 0;
  for (int32_t y = 0; y < height; y += side) {
    const int32_t rows = std::min(side, height - y);
    for (int32_t x = 0; x < width; x += side) {
      const int32_t columns = std::min(side, width - x);
      const uint8_t* corner = pixels + int64_t(y) * width + x;
      uint8_t block[pixelsPerBlock];
      for (int32_t row = 0; row < rows; ++row)
        std::copy_n(corner + int64_t(row) * width, columns, block + row * columns);
      used += encodeBlock(block, rows * columns, code.data() + used);
    }
  }
  code.setSize(used);
}

void kim_decodeBlocks(const krt_TmplArr<uint8_t>& code, uint8_t* pixels, int32_t width,
                      int32_t height) {
  int32_t used = 0;
  for (int32_t y = 0; y < height; y += side) {
    const int32_t rows = std::min(side, height - y);
    for (int32_t x = 0; x < width; x += side) {
      const int32_t columns = std::min(side, width - x);
      krt_require(code.size() - used >= 2);
      const int32_t bits = code[used];
      const uint8_t low = code[used + 1];
      used += 2;
      krt_require(bits <= 8);
      const int32_t bytes = (rows * columns * bits + 7) / 8;
      krt_require(code.size() - used >= bytes);
      uint8_t block[pixelsPerBlock];
      if (bits == 0) {
        std::fill_n(block, pixelsPerBlock, low);
      } else if (code.size() - used >= pixelsPerBlock) {
        decodeBlock(code.data() + used, bits, low, block);
      } else {
        uint8_t tail[pixelsPerBlock] = {};
        std::copy_n(code.data() + used, bytes, tail);
        decodeBlock(tail, bits, low, block);
      }
      used += bytes;
      uint8_t* corner = pixels + int64_t(y) * width + x;
      for (int32_t row = 0; row < rows; ++row)
        std::copy_n(block + row * columns, columns, corner + int64_t(row) * width);
    }
  }
}

#include "image/block_coder.h"

#include <bit>

static constexpr int32_t side = 4;
static constexpr int32_t pixelsPerBlock = side * side;
static constexpr int32_t maxBytes = 2 + pixelsPerBlock;

// Eight pixels of b bits make b whole bytes, so a block is at most two groups of eight. In a group
// the first pixel lies in the highest byte; `pack` moves neighbours together, then pairs, then fours.
static uint64_t pack(uint64_t group, int32_t bits) {
  constexpr uint64_t bytes = 0x00FF00FF00FF00FF;
  constexpr uint64_t pairs = 0x0000FFFF0000FFFF;
  constexpr uint64_t fours = 0x00000000FFFFFFFF;
  group = (group & bytes) | (group & ~bytes) >> (8 - bits);
  group = (group & pairs) | (group & ~pairs) >> (16 - 2 * bits);
  group = (group & fours) | (group & ~fours) >> (32 - 4 * bits);
  return group << (64 - 8 * bits);
}

static uint64_t unpack(uint64_t group, int32_t bits) {
  const uint64_t one = (uint64_t(1) << bits) - 1;
  const uint64_t two = (uint64_t(1) << 2 * bits) - 1;
  const uint64_t four = (uint64_t(1) << 4 * bits) - 1;
  group >>= 64 - 8 * bits;
  group = (group & four) | (group & ~four) << (32 - 4 * bits);
  const uint64_t twos = two | two << 32;
  group = (group & twos) | (group & ~twos) << (16 - 2 * bits);
  const uint64_t ones = one | one << 16 | one << 32 | one << 48;
  return (group & ones) | (group & ~ones) << (8 - bits);
}

static void storeBigEndian(uint64_t value, uint8_t* bytes) {
  for (int i = 0; i < 8; ++i) bytes[i] = uint8_t(value >> (56 - 8 * i));
}
static uint64_t loadBigEndian(const uint8_t* bytes) {
  uint64_t value = 0;
  for (int i = 0; i < 8; ++i) value = value << 8 | bytes[i];
  return value;
}

// A smaller block is filled up with its first pixel, which changes neither end of its range. Needs
// room for maxBytes; returns the bytes used.
static int32_t encodeBlock(uint8_t (&block)[pixelsPerBlock], int32_t count, uint8_t* code) {
  uint8_t low = 255;
  uint8_t high = 0;
  for (const uint8_t pixel : block) {
    low = std::min(low, pixel);
    high = std::max(high, pixel);
  }
  const int32_t bits = std::bit_width(unsigned(high - low));
  code[0] = uint8_t(bits);
  code[1] = low;
  if (bits == 0) return 2;
  for (uint8_t& pixel : block) pixel = uint8_t(pixel - low);
  for (int32_t i = count; i < pixelsPerBlock; ++i) block[i] = 0;  // the bits behind the last pixel
  storeBigEndian(pack(loadBigEndian(block), bits), code + 2);
  storeBigEndian(pack(loadBigEndian(block + 8), bits), code + 2 + bits);
  return 2 + (count * bits + 7) / 8;
}

static void decodeBlock(const uint8_t* residuals, int32_t bits, uint8_t low,
                        uint8_t (&block)[pixelsPerBlock]) {
  storeBigEndian(unpack(loadBigEndian(residuals), bits), block);
  storeBigEndian(unpack(loadBigEndian(residuals + bits), bits), block + 8);
  for (uint8_t& pixel : block) pixel = uint8_t(pixel + low);
}

// Calls use(x, y, columns, rows) for every block.
template <class Use>
static void forEachBlock(int32_t width, int32_t height, const Use& use) {
  for (int32_t y = 0; y < height; y += side)
    for (int32_t x = 0; x < width; x += side)
      use(x, y, std::min(side, width - x), std::min(side, height - y));
}

void kim_encodeBlocks(const uint8_t* pixels, int32_t width, int32_t height,
                      krt_TmplArr<uint8_t>& code) {
  const int64_t blocks = (int64_t(width) + side - 1) / side * ((int64_t(height) + side - 1) / side);
  krt_require(blocks <= INT32_MAX / maxBytes);
  code.setSize(int32_t(blocks) * maxBytes);
  uint8_t* end = code.data();
  forEachBlock(width, height, [&](int32_t x, int32_t y, int32_t columns, int32_t rows) {
    const uint8_t* corner = pixels + int64_t(y) * width + x;
    uint8_t block[pixelsPerBlock];
    if (columns == side && rows == side) {
      for (int32_t row = 0; row < side; ++row)
        std::memcpy(block + row * side, corner + int64_t(row) * width, side);
    } else {
      std::fill_n(block, pixelsPerBlock, *corner);
      for (int32_t row = 0; row < rows; ++row)
        std::copy_n(corner + int64_t(row) * width, columns, block + row * columns);
    }
    end += encodeBlock(block, rows * columns, end);
  });
  code.setSize(int32_t(end - code.data()));
}

void kim_decodeBlocks(const krt_TmplArr<uint8_t>& code, uint8_t* pixels, int32_t width,
                      int32_t height) {
  const uint8_t* next = code.begin();
  forEachBlock(width, height, [&](int32_t x, int32_t y, int32_t columns, int32_t rows) {
    krt_require(code.end() - next >= 2);
    const int32_t bits = next[0];
    const uint8_t low = next[1];
    next += 2;
    krt_require(bits <= 8);
    const int32_t bytes = (rows * columns * bits + 7) / 8;
    krt_require(code.end() - next >= bytes);
    uint8_t block[pixelsPerBlock];
    if (bits == 0) {
      std::fill_n(block, pixelsPerBlock, low);
    } else if (code.end() - next >= pixelsPerBlock) {
      decodeBlock(next, bits, low, block);
    } else {
      uint8_t tail[pixelsPerBlock] = {};
      std::copy_n(next, bytes, tail);
      decodeBlock(tail, bits, low, block);
    }
    next += bytes;
    uint8_t* corner = pixels + int64_t(y) * width + x;
    if (columns == side) {
      for (int32_t row = 0; row < rows; ++row)
        std::memcpy(corner + int64_t(row) * width, block + row * side, side);
    } else {
      for (int32_t row = 0; row < rows; ++row)
        std::copy_n(block + row * columns, columns, corner + int64_t(row) * width);
    }
  });
}

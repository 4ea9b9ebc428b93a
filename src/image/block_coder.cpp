#include "image/block_coder.h"

#include <bit>

static constexpr int32_t side = 4;
static constexpr int32_t pixelsPerBlock = side * side;
static constexpr int32_t maxBytes = 2 + pixelsPerBlock;

// Half a block (eight pixels) in one 64-bit word, with its first pixel in the highest byte. Eight
// pixels of b bits fill b whole bytes, so a coded block is two packed halves. A smaller block at
// the edge keeps only as many of these bytes as it needs.
using Half = uint64_t;
static constexpr Half everyByte = 0x0101010101010101;

static Half bigEndian(Half half) {
  return std::endian::native == std::endian::little ? __builtin_bswap64(half) : half;
}
static Half load(const uint8_t* bytes) {
  Half half;
  std::memcpy(&half, bytes, sizeof half);
  return bigEndian(half);
}
static void store(Half half, uint8_t* bytes) {
  half = bigEndian(half);
  std::memcpy(bytes, &half, sizeof half);
}

// Packs the low `bits` bits of the eight bytes into the top of the word. The gaps are closed
// between neighbouring pixels first, then between pairs, then between groups of four.
static Half pack(Half half, int32_t bits) {
  constexpr Half bytes = 0x00FF00FF00FF00FF;
  constexpr Half pairs = 0x0000FFFF0000FFFF;
  constexpr Half fours = 0x00000000FFFFFFFF;
  half = (half & bytes) | (half & ~bytes) >> (8 - bits);
  half = (half & pairs) | (half & ~pairs) >> (16 - 2 * bits);
  half = (half & fours) | (half & ~fours) >> (32 - 4 * bits);
  return half << (64 - 8 * bits);
}

static Half unpack(Half half, int32_t bits) {
  const Half one = (Half(1) << bits) - 1;
  const Half two = (Half(1) << 2 * bits) - 1;
  const Half four = (Half(1) << 4 * bits) - 1;
  half >>= 64 - 8 * bits;
  half = (half & four) | (half & ~four) << (32 - 4 * bits);
  const Half twos = two | two << 32;
  half = (half & twos) | (half & ~twos) << (16 - 2 * bits);
  const Half ones = one * 0x0001000100010001;
  return (half & ones) | (half & ~ones) << (8 - bits);
}

// Adds `value` to each byte modulo 256. Damaged data can overflow a byte, and the carry must not
// reach its neighbour.
static Half addToBytes(Half half, uint8_t value) {
  constexpr Half highBits = 0x80 * everyByte;
  const Half values = value * everyByte;
  return ((half & ~highBits) + (values & ~highBits)) ^ ((half ^ values) & highBits);
}

// Returns the length of the block's code, but may write up to maxBytes.
static int32_t encodeBlock(Half upper, Half lower, int32_t count, uint8_t low, uint8_t high,
                           uint8_t* code) {
  const int32_t bits = std::bit_width(unsigned(high - low));
  code[0] = uint8_t(bits);
  code[1] = low;
  if (bits == 0) return 2;
  store(pack(upper - low * everyByte, bits), code + 2);
  store(pack(lower - low * everyByte, bits), code + 2 + bits);
  return 2 + (count * bits + 7) / 8;
}

// The smallest and the largest pixel of each column of a row of blocks.
static void findRanges(const uint8_t* pixels, int32_t width, int32_t rows, uint8_t* low,
                       uint8_t* high) {
  std::copy_n(pixels, width, low);
  std::copy_n(pixels, width, high);
  for (int32_t row = 1; row < rows; ++row) {
    const uint8_t* in = pixels + int64_t(row) * width;
    for (int32_t x = 0; x < width; ++x) low[x] = in[x] < low[x] ? in[x] : low[x];
    for (int32_t x = 0; x < width; ++x) high[x] = in[x] > high[x] ? in[x] : high[x];
  }
}

// A copy of fixed size is inlined. A library call for every four bytes would dominate the time.
static void copyColumns(const uint8_t* in, int32_t columns, uint8_t* out) {
  if (columns == side)
    std::memcpy(out, in, side);
  else
    std::copy_n(in, columns, out);
}

void kim_encodeBlocks(const uint8_t* pixels, int32_t width, int32_t height,
                      krt_TmplArr<uint8_t>& code) {
  const int64_t blocks = (int64_t(width) + side - 1) / side * ((int64_t(height) + side - 1) / side);
  krt_require(blocks <= INT32_MAX / maxBytes);
  code.setSize(int32_t(blocks) * maxBytes);
  krt_TmplArr<uint8_t> lows(width);
  krt_TmplArr<uint8_t> highs(width);
  uint8_t* end = code.data();
  for (int32_t y = 0; y < height; y += side) {
    const int32_t rows = std::min(side, height - y);
    const uint8_t* top = pixels + int64_t(y) * width;
    findRanges(top, width, rows, lows.data(), highs.data());
    for (int32_t x = 0; x < width; x += side) {
      const int32_t columns = std::min(side, width - x);
      const uint8_t low = *std::min_element(&lows[x], &lows[x] + columns);
      const uint8_t high = *std::max_element(&highs[x], &highs[x] + columns);
      uint8_t block[pixelsPerBlock];
      std::fill_n(block, pixelsPerBlock, low);  // becomes 0 bits behind the last pixel
      for (int32_t row = 0; row < rows; ++row)
        copyColumns(top + int64_t(row) * width + x, columns, block + row * columns);
      end += encodeBlock(load(block), load(block + 8), rows * columns, low, high, end);
    }
  }
  code.setSize(int32_t(end - code.data()));
}

void kim_decodeBlocks(const krt_TmplArr<uint8_t>& code, uint8_t* pixels, int32_t width,
                      int32_t height) {
  const uint8_t* next = code.begin();
  for (int32_t y = 0; y < height; y += side) {
    const int32_t rows = std::min(side, height - y);
    for (int32_t x = 0; x < width; x += side) {
      const int32_t columns = std::min(side, width - x);
      krt_require(code.end() - next >= 2);
      const int32_t bits = next[0];
      const uint8_t low = next[1];
      next += 2;
      krt_require(bits <= 8);
      const int32_t bytes = (rows * columns * bits + 7) / 8;
      krt_require(code.end() - next >= bytes);
      uint8_t tail[pixelsPerBlock] = {};
      const uint8_t* in = next;
      if (code.end() - next < pixelsPerBlock) in = std::copy_n(next, bytes, tail) - bytes;
      next += bytes;
      uint8_t block[pixelsPerBlock];
      store(addToBytes(bits == 0 ? 0 : unpack(load(in), bits), low), block);
      store(addToBytes(bits == 0 ? 0 : unpack(load(in + bits), bits), low), block + 8);
      for (int32_t row = 0; row < rows; ++row)
        copyColumns(block + row * columns, columns, pixels + int64_t(y + row) * width + x);
    }
  }
}

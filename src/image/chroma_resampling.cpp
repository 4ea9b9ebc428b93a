/*
 * Halves grey and chroma planes, doubles chroma planes, and serves chroma rows stretched to the
 * pixels of a larger picture. The templates handle single bytes and pairs alike, because `each`
 * applies an integer operation to every byte. Block resampling averages or repeats pixels, while
 * linear resampling filters them or interpolates between neighbours. kim_ChromaRows finds the
 * plane row for a picture row and hands it out directly or as a stretched copy.
 */
#include "image/chroma_resampling.h"

#include <algorithm>

#include "image/block_mean.h"
#include "image/byte_image.h"
#include "image/uv_byte_image.h"
#include "kernel/runtime/wide.h"

// Works on a byte or on both bytes of a pair.
template <class Operation>
static uint8_t each(const Operation& operation, uint8_t a, uint8_t b, uint8_t c) {
  return uint8_t(operation(a, b, c));
}
template <class Operation>
static kbs_UV each(const Operation& operation, const kbs_UV& a, const kbs_UV& b, const kbs_UV& c) {
  return {uint8_t(operation(a.u, b.u, c.u)), uint8_t(operation(a.v, b.v, c.v))};
}

// The weights add up to 4: 10, 20 and 30 give (10 + 40 + 30) >> 2 = 20.
static int32_t weighted(int32_t a, int32_t b, int32_t c) { return (a + 2 * b + c) >> 2; }
static int32_t weightedAtEnd(int32_t a, int32_t b, int32_t) {
  // The share of the missing tap is split between the other two, so `a` weighs about 1.5 and `b`
  // about 2.5 of 4. With 100 and 100 this is (50 + 100 + 200 + 50) >> 2 = 100.
  return ((a >> 1) + a + 2 * b + (b >> 1)) >> 2;
}
static int32_t middle(int32_t a, int32_t b, int32_t) { return (a + b) >> 1; }

template <class Pixel>
static void requireKind(const kim_PixelImage<Pixel>& source, const kim_PixelImage<Pixel>& target,
                        kim_ResamplingKind kind) {
  krt_require(kind == kim_BLOCK_RESAMPLING || kind == kim_LINEAR_RESAMPLING);
  // halveBlocks writes the target while it still reads the source, so the two can't share pixels.
  // The linear functions work from a buffer or a copy. Empty images may have equal data pointers
  // without being the same.
  krt_require(kind == kim_LINEAR_RESAMPLING || source.data() != target.data() ||
              source.size() == 0);
}

template <class Pixel>
static void halveBlocks(const kim_PixelImage<Pixel>& source, kim_PixelImage<Pixel>& target) {
  const int32_t width = source.width();
  const int32_t height = source.height();
  // Rounds up without the overflow that width + 1 would cause at INT32_MAX.
  target.setSize(width / 2 + width % 2, height / 2 + height % 2);
  for (int32_t y = 0; y < target.height(); ++y) {
    const Pixel* a = source.row(2 * y);
    const Pixel* b = source.row(std::min(2 * y + 1, height - 1));
    Pixel* out = target.row(y);
    // With an odd width or height the last column or row is used twice, which gives the mean of the
    // two pixels that exist.
    kim_meanOfBlocks(a, b, out, width / 2, 0);
    if (width % 2 != 0) out[width / 2] = each(middle, a[width - 1], b[width - 1], b[width - 1]);
  }
}

// Filters with the weights 1 2 1 and keeps every second pixel. At the end of an even side the third
// tap is missing; the last pixel of an odd side is copied.
template <class Pixel>
static void halveLinear(const kim_PixelImage<Pixel>& source, kim_PixelImage<Pixel>& target) {
  const int32_t width = source.width();
  const int32_t height = source.height();
  const int32_t halfWidth = width / 2 + width % 2;
  const int32_t halfHeight = height / 2 + height % 2;
  // An empty image must leave here, since the code below reads in[width - 1] and writes
  // out[halfWidth - 1].
  if (source.size() == 0) return target.setSize(halfWidth, halfHeight);
  // Holds the rows halved in width, at full height. The source is not read after this pass, so the
  // target may be the same image and is resized only then.
  krt_TmplArr<Pixel> narrow(kim_pixelCount(halfWidth, height, sizeof(Pixel)));
  for (int32_t y = 0; y < height; ++y) {
    const Pixel* in = source.row(y);
    Pixel* out = narrow.data() + int64_t(halfWidth) * y;
    // Stops before the last output pixel to keep the third tap inside the row. For width 6, x = 0
    // and 1 read up to in[4], and the last pixel is made of in[4] and in[5].
    for (int32_t x = 0; x + 1 < halfWidth; ++x)
      out[x] = each(weighted, in[2 * x], in[2 * x + 1], in[2 * x + 2]);
    out[halfWidth - 1] = width % 2 != 0
                             ? in[width - 1]
                             : each(weightedAtEnd, in[width - 2], in[width - 1], in[width - 1]);
  }
  target.setSize(halfWidth, halfHeight);
  for (int32_t y = 0; y < halfHeight; ++y) {
    // Each output row starts two narrow rows further down. With height 5, output row 2 starts at
    // narrow row 4, which has no successor and is copied.
    const Pixel* in = narrow.data() + int64_t(2 * halfWidth) * y;
    Pixel* out = target.row(y);
    if (y + 1 < halfHeight) {
      for (int32_t x = 0; x < halfWidth; ++x)
        out[x] = each(weighted, in[x], in[x + halfWidth], in[x + 2 * int64_t(halfWidth)]);
    } else if (height % 2 != 0) {
      std::copy_n(in, halfWidth, out);
    } else {
      for (int32_t x = 0; x < halfWidth; ++x)
        out[x] = each(weightedAtEnd, in[x], in[x + halfWidth], in[x]);
    }
  }
}

template <class Pixel>
static void halve(const kim_PixelImage<Pixel>& source, kim_PixelImage<Pixel>& target,
                  kim_ResamplingKind kind) {
  requireKind(source, target, kind);
  kind == kim_BLOCK_RESAMPLING ? halveBlocks(source, target) : halveLinear(source, target);
}

void kim_halveLuminance(const kim_ByteImage& source, kim_ByteImage& target,
                        kim_ResamplingKind kind) {
  halve(source, target, kind);
}

void kim_halveChrominance(const kim_UVByteImage& source, kim_UVByteImage& target,
                          kim_ResamplingKind kind) {
  halve(source, target, kind);
}

// Writes each pair twice. The pairs are handled as integers, so that the compiler vectorises it.
static void doublePairs(const kbs_UV* in, kbs_UV* out, int32_t count) {
  krt_wide([=] {
    for (int32_t i = 0; i < count; ++i) {
      uint16_t pair;
      std::memcpy(&pair, in + i, sizeof pair);
      // Puts the same 16 bits into both halves, 0x1234 becoming 0x12341234, so the result doesn't
      // depend on the byte order.
      const uint32_t twice = pair * 0x10001u;
      std::memcpy(&out[2 * int64_t(i)].u, &twice, sizeof twice);
    }
  });
}

void kim_doubleChrominance(const kim_UVByteImage& source, kim_UVByteImage& target,
                           kim_ResamplingKind kind) {
  requireKind(source, target, kind);
  krt_require(source.width() <= INT32_MAX / 2 && source.height() <= INT32_MAX / 2);
  // Resizing the target would destroy the source, so doubling in place starts from a copy.
  if (&source == &target) return kim_doubleChrominance(kim_UVByteImage(source), target, kind);
  const int32_t width = source.width();
  target.setSize(2 * width, 2 * source.height());
  if (source.size() == 0) return;
  const bool interpolates = kind == kim_LINEAR_RESAMPLING;
  krt_TmplArr<kbs_UV> between(width);
  for (int32_t y = 0; y < target.height(); ++y) {
    const kbs_UV* in = source.row(y / 2);
    // Source row k feeds the output rows 2k and 2k + 1. The odd one keeps it unchanged; the even
    // one is the mean with the row above, which lies `width` pairs earlier in memory. Row 0 has
    // none above it.
    if (interpolates && y % 2 == 0 && y > 0) {
      for (int32_t x = 0; x < width; ++x)
        between[x] = each(middle, in[x - int64_t(width)], in[x], in[x]);
      in = between.data();
    }
    kbs_UV* out = target.row(y);
    doublePairs(in, out, width);
    // doublePairs has set both copies to in[x]; the left one now becomes the mean with the
    // previous pair. The values 10 and 20 turn into 10, 10, 15, 20.
    for (int32_t x = 1; interpolates && x < width; ++x)
      out[2 * x] = each(middle, in[x - 1], in[x], in[x]);
  }
}

// Finds the smallest shift that brings `pairs` up to `pixels`: 100 pairs for 350 pixels give 2,
// since 200 are too few and 400 suffice. Zero pairs would never reach a positive count, hence the
// check.
int32_t kim_sizeRatio(int64_t pairs, int64_t pixels) {
  krt_require(pairs > 0 || pixels <= 0);
  int32_t ratio = 0;
  while (pairs << ratio < pixels) ++ratio;
  return ratio;
}

kim_ChromaRows::kim_ChromaRows(const kim_UVByteImage& plane, int32_t width, int32_t ratio,
                               int32_t offsetX, int32_t offsetY)
    : plane_(plane), width_(width), ratio_(ratio), offsetX_(offsetX), offsetY_(offsetY) {}

// The pointer leads into the plane or into a buffer that a later call may overwrite, so a row must
// be used before the next is fetched. With ratio 1 and offsetY 1, row 4 comes from plane row (4 +
// 1) >> 1 = 2; rows past the lower edge repeat the last one.
const kbs_UV* kim_ChromaRows::row(int32_t y) {
  const int64_t wanted = (int64_t(y) + offsetY_) >> ratio_;
  const int32_t planeRow = int32_t(std::min<int64_t>(wanted, plane_.height() - 1));
  // At equal size the plane's row serves directly, unless it ends too early and its last pair must
  // be repeated.
  if (ratio_ == 0 && int64_t(offsetX_) + width_ <= plane_.width())
    return plane_.row(planeRow) + offsetX_;
  // Neighbouring picture rows often share a plane row, so the stretched copy is kept until another
  // one is needed.
  if (planeRow != repeatedRow_) repeat(plane_.row(planeRow));
  repeatedRow_ = planeRow;
  return repeated_.data();
}

void kim_ChromaRows::repeat(const kbs_UV* in) {
  repeated_.setSize(width_);
  kbs_UV* out = repeated_.data();
  const int32_t last = plane_.width() - 1;
  int32_t x = 0;
  // An odd offset would begin with the second half of a pair, which doublePairs can't do, so that
  // case is left to the loop below.
  if (ratio_ == 1 && (offsetX_ & 1) == 0) {
    const int32_t first = std::min(offsetX_ / 2, last);
    // Counts only whole pairs inside the plane. With offset 4, a plane 5 wide and 9 pixels wanted,
    // `first` is 2 and x becomes 6; the loop below fills the other 3 from the last pair.
    x = 2 * std::min(last + 1 - first, width_ / 2);
    doublePairs(in + first, out, x / 2);
  }
  for (; x < width_; ++x) out[x] = in[std::min<int64_t>((int64_t(x) + offsetX_) >> ratio_, last)];
}

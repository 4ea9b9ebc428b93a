#include "cue/bits/bit_img_cue.h"

#include "cue/bits/bit_distance.h"
#include "image/byte_image.h"
#include "image/integral.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfh_BitImgCue, kvc_Cue);

namespace {

// From this radius on every pixel that isn't black exceeds the mean, in a picture of any size.
constexpr int32_t largestRadius = 1 << 26;

using ColumnSums = krt_TmplArr<int64_t>;

void addRow(ColumnSums& sums, const uint8_t* row, int32_t sign) {
  const int32_t width = sums.size();
  for (int32_t x = 0; x < width; ++x) sums[x] += sign * row[x];
}

// `columns` holds the sums over the rows within the radius.
void binarizeRow(const uint8_t* pixels, const ColumnSums& columns, int32_t radius, int32_t* words) {
  const int32_t width = columns.size();
  const int64_t area = int64_t(2 * radius + 1) * (2 * radius + 1);
  int64_t sum = 0;
  for (int32_t x = 0; x < std::min(radius, width); ++x) sum += columns[x];
  int32_t word = 0;
  for (int32_t x = 0; x < width; ++x) {
    if (radius < width - x) sum += columns[x + radius];
    if (x > radius) sum -= columns[x - radius - 1];
    word |= int32_t(pixels[x] * area > sum) << (x & 31);
    if ((x & 31) == 31 || x == width - 1) words[x >> 5] = std::exchange(word, 0);
  }
}

template <int32_t side>
uint32_t search(const qfh_BitRows& rows, qfh_SearchWindow window, const uint32_t* block,
                int32_t* bestX, int32_t* bestY) {
  const auto clip = [](int32_t& start, int32_t& length, int64_t extent) {
    start = std::max(start, 0);
    const int64_t room = std::min<int64_t>(extent, INT32_MAX) - start - side;
    length = int32_t(std::max<int64_t>(std::min<int64_t>(length, room), 0));
  };
  clip(window.x, window.width, rows.paddedWidth());
  clip(window.y, window.height, rows.height);
  if (window.width == 0 || window.height == 0) return qfh_BlockMatch::none;
  const qfh_BlockMatch match = qfh_searchBlock<side>(rows, window, block, qfh_TOPMOST_WINS);
  *bestX = match.place.x;
  *bestY = match.place.y;
  return match.distance;
}

}  // namespace

void qfh_BitImgCue::binarize(const kim_ByteImage& grey, int32_t radius) {
  krt_require(radius >= 0);
  radius = std::min(radius, largestRadius);
  const int32_t height = grey.height();
  width = grey.width();
  image.setSize(qfh_wordsForBits(width), height);
  if (image.size() == 0) return;

  ColumnSums columns(width);
  for (int32_t y = 0; y < std::min(radius, height); ++y) addRow(columns, grey.row(y), 1);
  for (int32_t y = 0; y < height; ++y) {
    if (radius < height - y) addRow(columns, grey.row(y + radius), 1);
    if (y > radius) addRow(columns, grey.row(y - radius - 1), -1);
    binarizeRow(grey.row(y), columns, radius, image.row(y));
  }
}

qfh_BitRows qfh_BitImgCue::rows() const {
  return {kim_words(image), image.width(), image.height()};
}

void qfh_BitImgCue::extractBlock32(int32_t x, int32_t y, uint32_t out[32]) const {
  qfh_extractBlock<32>(rows(), x, y, out);
}

void qfh_BitImgCue::extractBlock16(int32_t x, int32_t y, uint32_t out[8]) const {
  qfh_extractBlock<16>(rows(), x, y, out);
}

uint32_t qfh_BitImgCue::blockDistance32(int32_t x, int32_t y, const uint32_t block[32]) const {
  uint32_t own[32];
  extractBlock32(x, y, own);
  return qfh_hammingDistance1024(own, block);
}

uint32_t qfh_BitImgCue::searchBlock32(int32_t x, int32_t y, int32_t windowWidth,
                                      int32_t windowHeight, const uint32_t block[32],
                                      int32_t* bestX, int32_t* bestY) const {
  return search<32>(rows(), {x, y, windowWidth, windowHeight}, block, bestX, bestY);
}

uint32_t qfh_BitImgCue::searchBlock16(int32_t x, int32_t y, int32_t windowWidth,
                                      int32_t windowHeight, const uint32_t block[8], int32_t* bestX,
                                      int32_t* bestY) const {
  return search<16>(rows(), {x, y, windowWidth, windowHeight}, block, bestX, bestY);
}

void qfh_BitImgCue::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("width = ", width);
  io("image = ", image);
  io("ref graph = ", refGraph);
}

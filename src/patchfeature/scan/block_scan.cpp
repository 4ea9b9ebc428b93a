// Features judge whole rows of windows at a time, which lets them use vector lanes. The activities
// of a band of rows, as high as one block, are kept and then reported in the order of the blocks.
#include "patchfeature/scan/block_scan.h"

#include <algorithm>

class qpf_BlockScan::Pass {
 public:
  qpf_BlockScan& buffers;
  const qpf_SatScanner& scanner;
  const std::span<const qpf_ScanChannel> channels;
  const qpf_WindowTest test;
  qde_DetInfoArr& hits;
  qde_DetInfo& best;

  // The positions that qpf_SatScanner::nextPosition visits.
  void scanAll() {
    const int32_t rows = std::max(scanner.paddedHeight() - scanner.patchHeight, 1);
    const int32_t columns = std::max(scanner.paddedWidth() - scanner.patchWidth, 1);
    makeRoom(1, columns);
    for (int32_t y = 0; y < rows; ++y) {
      scanner.sums().invDeviations(0, y, columns, test, buffers.invDevs_.data());
      judgeRow(y, 0);
      reportRow(y, 0, 0, columns);
    }
  }

  // The blocks are limited to the positions that qpf_SatScanner::setPosition admits.
  void scanBlocks(const qpf_PreScan& pre) {
    const int32_t rows = scanner.paddedHeight() - scanner.patchHeight;
    const int32_t columns = scanner.paddedWidth() - scanner.patchWidth + 1;
    const int32_t half = pre.stride / 2;
    const int64_t lastY = lastGridPoint(scanner.paddedHeight(), pre.patchSize.height, half, rows);
    const int64_t lastX = lastGridPoint(scanner.paddedWidth(), pre.patchSize.width, half, columns);
    if (lastY < half || lastX < half) return;

    makeRoom(pre.stride, columns);
    for (int32_t y = half; y <= lastY; y += pre.stride) {
      findBlocks(pre, y, int32_t(lastX));
      if (buffers.blocks_.size() > 0)
        scanBand(y - half, std::min(pre.stride, rows - (y - half)), pre.stride);
    }
  }

 private:
  static int64_t lastGridPoint(int32_t side, int32_t patchSide, int32_t half, int32_t positions) {
    return std::min(int64_t(side) - patchSide - half, int64_t(positions) - 1);
  }

  int32_t columns() const { return buffers.invDevs_.size(); }

  float* activities(int32_t bandRow, size_t channel) const {
    return buffers.activities_.data() +
           (size_t(bandRow) * channels.size() + channel) * size_t(columns());
  }

  void makeRoom(int32_t bandRows, int32_t columns) {
    const int64_t count = int64_t(bandRows) * columns * std::max<int64_t>(channels.size(), 1);
    krt_require(count <= INT32_MAX);
    buffers.invDevs_.setSize(columns);
    buffers.activities_.setSize(int32_t(count));
  }

  // Lists the left edges of the blocks at whose grid point in this row the pre feature fires.
  void findBlocks(const qpf_PreScan& pre, int32_t y, int32_t lastX) {
    const int32_t half = pre.stride / 2;
    float* invDevs = buffers.invDevs_.data();
    float* answers = activities(0, 0);
    scanner.sums().invDeviations(0, y, lastX + 1, test, answers);
    buffers.invDevs_.fill(0);
    for (int32_t x = half; x <= lastX; x += pre.stride) invDevs[x] = answers[x];

    scanner.sums().activities(*pre.feature, 0, y, lastX + 1, invDevs, answers);
    buffers.blocks_.setSize(0);
    for (int32_t x = half; x <= lastX; x += pre.stride)
      if (answers[x] > pre.threshold) buffers.blocks_.append(x - half);
  }

  void scanBand(int32_t top, int32_t rows, int32_t blockWidth) {
    buffers.invDevs_.fill(0);
    for (int32_t row = 0; row < rows; ++row) {
      testBlocks(top + row, blockWidth);
      judgeRow(top + row, row);
    }
    for (const int32_t left : buffers.blocks_)
      for (int32_t row = 0; row < rows; ++row)
        reportRow(top + row, row, left, std::min(left + blockWidth, columns()));
  }

  // Blocks that touch each other are tested in one go.
  void testBlocks(int32_t y, int32_t blockWidth) {
    for (const int32_t* block = buffers.blocks_.begin(); block != buffers.blocks_.end();) {
      const int32_t left = *block;
      int32_t right = left;
      for (; block != buffers.blocks_.end() && *block == right; ++block) right += blockWidth;
      scanner.sums().invDeviations(left, y, std::min(right, columns()) - left, test,
                                   &buffers.invDevs_[left]);
    }
  }

  void judgeRow(int32_t y, int32_t bandRow) {
    for (size_t k = 0; k < channels.size(); ++k)
      scanner.sums().activities(*channels[k].feature, 0, y, columns(), buffers.invDevs_.data(),
                                activities(bandRow, k));
  }

  void reportRow(int32_t y, int32_t bandRow, int32_t left, int32_t right) {
    if (!anyToReport(bandRow, left, right)) return;
    for (int32_t x = left; x < right; ++x)
      for (size_t k = 0; k < channels.size(); ++k)
        if (const float activity = activities(bandRow, k)[x]; activity >= 0 || activity > best.act)
          report(x, y, channels[k], activity);
  }

  // Most rows have nothing, which this loop finds out in lanes.
  bool anyToReport(int32_t bandRow, int32_t left, int32_t right) const {
    const float strongest = best.act;
    int32_t any = 0;
    for (size_t k = 0; k < channels.size(); ++k) {
      const float* row = activities(bandRow, k);
      for (int32_t x = left; x < right; ++x) any |= (row[x] >= 0) | (row[x] > strongest);
    }
    return any != 0;
  }

  void report(int32_t x, int32_t y, const qpf_ScanChannel& channel, float activity) {
    const qde_DetInfo info(scanner.regionCorner(x, y), activity * channel.weight, channel.tilt,
                           channel.pan, channel.roll, channel.gdx, 1);
    if (activity >= 0) hits.append(info);
    if (activity > best.act) best = info;
  }
};

void qpf_BlockScan::run(const qpf_SatScanner& scanner, const qpf_PreScan& preScan,
                        std::span<const qpf_ScanChannel> channels, float contrastThreshold,
                        qde_DetInfoArr& hits, qde_DetInfo& best) {
  Pass pass{*this, scanner, channels, {scanner.patchSize(), contrastThreshold}, hits, best};
  if (preScan.feature && preScan.stride >= 2)
    pass.scanBlocks(preScan);
  else
    pass.scanAll();
}

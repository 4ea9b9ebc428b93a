// Windows are gathered in the order in which they are to be reported, and judged in batches that
// are large enough to keep the vector lanes of a cascade's late stages full.
#include "patchfeature/scan/block_scan.h"

#include <algorithm>

// A threshold for judging, not a hard limit: addWindows never splits a row, so one longer than
// this makes a larger batch.
static constexpr int32_t batchSize = 1024;

class qpf_BlockScan::Pass {
 public:
  qpf_BlockScan& buffers;
  const qpf_SatScanner& scanner;
  const std::span<const qpf_ScanChannel> channels;
  qde_DetInfoArr& hits;
  qde_DetInfo& best;

  // The positions that qpf_SatScanner::nextPosition visits.
  void scanAll() {
    // At least one row and one column are scanned, even where the patch has no room. A padded
    // height of 100 and a patch of 24 give the rows 0 to 75.
    const int32_t rows = std::max(scanner.paddedHeight() - scanner.patchHeight, 1);
    const int32_t columns = std::max(scanner.paddedWidth() - scanner.patchWidth, 1);
    for (int32_t y = 0; y < rows; ++y) addWindows(0, y, columns);
    judgeBatch();
  }

  // The grid and the blocks are limited to the positions that qpf_SatScanner::setPosition admits.
  void scanBlocks(const qpf_PreScan& pre) {
    const int32_t rows = scanner.paddedHeight() - scanner.patchHeight;
    const int32_t columns = scanner.paddedWidth() - scanner.patchWidth + 1;
    const int32_t gridRows =
        gridPoints(scanner.paddedHeight(), pre.patchSize.height, pre.stride, rows);
    const int32_t gridColumns =
        gridPoints(scanner.paddedWidth(), pre.patchSize.width, pre.stride, columns);
    // Nothing has been gathered yet, so no batch is left to judge.
    if (gridColumns == 0) return;

    for (int32_t gridRow = 0; gridRow < gridRows; ++gridRow) {
      const int32_t top = gridRow * pre.stride;
      const int32_t bottom = std::min(top + pre.stride, rows);
      const float* answers = judgeGridRow(pre, top, gridColumns);
      for (int32_t point = 0, left = 0; point < gridColumns; ++point, left += pre.stride) {
        // Written as a negation so that an activity that is not a number skips its block too.
        if (!(answers[point] > pre.threshold)) continue;
        // A block is cut off at the last admitted position. Its grid point is itself admitted, so
        // at least one column remains.
        for (int32_t y = top; y < bottom; ++y)
          addWindows(left, y, std::min(pre.stride, columns - left));
      }
    }
    judgeBatch();
  }

 private:
  // The number of grid points along one axis. Each lies in the middle of its block.
  static int32_t gridPoints(int32_t side, int32_t patchSide, int32_t stride, int32_t positions) {
    // For a side of 100, a patch of 24, a stride of 4 and 76 positions, half is 2 and last is
    // min(74, 75) = 74. That gives (74 - 2) / 4 + 1 = 19 points, at 2, 6 and so on up to 74.
    const int32_t half = stride / 2;
    const int64_t last = std::min(int64_t(side) - patchSide - half, int64_t(positions) - 1);
    return last < half ? 0 : int32_t((last - half) / stride + 1);
  }

  const float* judgeGridRow(const qpf_PreScan& pre, int32_t top, int32_t points) {
    const int32_t half = pre.stride / 2;
    // The grid has its own batch and activities, since windows_ may still hold windows of earlier
    // blocks that wait to be judged. The returned pointer is valid until the next grid row.
    buffers.gridPoints_.clear();
    buffers.gridPoints_.addRow(half, top + half, points, pre.stride);
    buffers.gridActivities_.setSize(points);
    buffers.gridPoints_.judge(*pre.feature, buffers.gridActivities_.data());
    return buffers.gridActivities_.data();
  }

  void addWindows(int32_t x, int32_t y, int32_t count) {
    // Judges what is waiting before the new row goes in, which keeps the reports in the order of
    // gathering. Both scans must call judgeBatch once more at their end for the rest.
    if (count > batchSize - buffers.windows_.size()) judgeBatch();
    buffers.windows_.addRow(x, y, count);
  }

  void judgeBatch() {
    qpf_WindowBatch& windows = buffers.windows_;
    const auto count = size_t(windows.size());
    // Keeps the product within the 32-bit size of the activity array.
    krt_require(uint64_t(count) * channels.size() <= INT32_MAX);
    buffers.activities_.setSize(int32_t(count * channels.size()));
    float* activities = buffers.activities_.data();
    for (size_t k = 0; k < channels.size(); ++k)
      windows.judge(*channels[k].feature, activities + k * count);

    // Activities lie channel after channel: with 1000 windows, window 5 of channel 2 is at 2005.
    // Looping over windows outside and channels inside gives the promised order of hits.
    if (anyToReport())
      for (size_t i = 0; i < count; ++i)
        for (size_t k = 0; k < channels.size(); ++k)
          if (const float activity = activities[k * count + i];
              activity >= 0 || activity > best.act)
            report(int32_t(i), channels[k], activity);
    windows.clear();
  }

  // Most batches have nothing, which this loop finds out in lanes.
  bool anyToReport() const {
    // A local copy and | instead of || keep the loop free of branches and early exits. The
    // condition must stay the same as the one in judgeBatch, or windows would be lost.
    const float strongest = best.act;
    int32_t any = 0;
    for (const float activity : buffers.activities_)
      any |= (activity >= 0) | (activity > strongest);
    return any != 0;
  }

  void report(int32_t window, const qpf_ScanChannel& channel, float activity) {
    const qpf_WindowBatch& windows = buffers.windows_;
    // The weight goes into the record only, while the tests below use the plain activity: 0.8 with
    // a weight of 0.5 is a hit recorded as 0.4.
    const qde_DetInfo info(scanner.regionCorner(windows.x(window), windows.y(window)),
                           activity * channel.weight, channel.tilt, channel.pan, channel.roll,
                           channel.gdx, 1);
    if (activity >= 0) hits.append(info);
    if (activity > best.act) best = info;
  }
};

void qpf_BlockScan::run(const qpf_SatScanner& scanner, const qpf_PreScan& preScan,
                        std::span<const qpf_ScanChannel> channels, float contrastThreshold,
                        qde_DetInfoArr& hits, qde_DetInfo& best) {
  for (qpf_WindowBatch* batch : {&gridPoints_, &windows_})
    batch->start(scanner.sums(), {scanner.patchSize(), contrastThreshold});
  Pass pass{*this, scanner, channels, hits, best};
  // With a stride of 1 each window would be its own grid point, so the pre feature is then left
  // out along with its threshold.
  if (preScan.feature && preScan.stride >= 2)
    pass.scanBlocks(preScan);
  else
    pass.scanAll();
}

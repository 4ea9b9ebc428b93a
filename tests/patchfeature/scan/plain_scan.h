// The scan of the integral-image detectors window by window, and random cascades to run it with.
// Tests compare the library's results with it, and the benchmark its speed.
#pragma once

#include <algorithm>
#include <cfloat>
#include <random>
#include <vector>

#include "detector/det_info.h"
#include "patchfeature/feature/rect_feature.h"
#include "patchfeature/scan/block_scan.h"

// Appends to hits and updates best without clearing either, so the caller sets their starting
// state and may gather several scans. The scanner is left at the last position visited.
inline void plainScan(qpf_SatScanner& scanner, const qpf_PreScan& pre,
                      const std::vector<qpf_ScanChannel>& channels, float contrastThreshold,
                      qde_DetInfoArr& hits, qde_DetInfo& best) {
  const auto judge = [&] {
    for (const qpf_ScanChannel& channel : channels) {
      const float activity = scanner.windowActivity(*channel.feature, contrastThreshold);
      // Windows with an activity of 0 or more become hits. A negative one matters only while it
      // beats the best so far, so there is an answer even without a hit.
      if (activity < 0 && activity <= best.act) continue;
      const qde_DetInfo info(scanner.regionCorner(scanner.x(), scanner.y()),
                             activity * channel.weight, channel.tilt, channel.pan, channel.roll,
                             channel.gdx, 1);
      if (activity >= 0) hits.append(info);
      if (activity > best.act) best = info;
    }
  };
  scanner.resetPosition();
  if (pre.stride < 2) {
    do judge();
    while (scanner.nextPosition(1));
    return;
  }
  const int32_t half = pre.stride / 2;
  // The pre-scan window sits in the middle of its block, and blocks that don't fit are dropped.
  // With 7 positions of room and a stride of 3, half is 1 and the blocks start at 0 and 3, so
  // positions 6 and 7 are not judged.
  for (int32_t top = 0; top + 2 * half <= scanner.paddedHeight() - scanner.patchHeight;
       top += pre.stride)
    for (int32_t left = 0; left + 2 * half <= scanner.paddedWidth() - scanner.patchWidth;
         left += pre.stride) {
      scanner.setPosition(left + half, top + half);
      if (scanner.windowActivity(*pre.feature, contrastThreshold) <= pre.threshold) continue;
      for (int32_t y = top; y < top + pre.stride; ++y)
        for (int32_t x = left; x < left + pre.stride; ++x)
          if (scanner.setPosition(x, y)) judge();
    }
}

// Each weak classifier compares a rectangle with one of its halves. There are no thresholds yet.
inline qpf_RectFeature randomRectFeature(qpf_Size size, int32_t weakCount, std::mt19937& random) {
  // Plain remainders of mt19937 give the same numbers with every standard library, which the
  // standard distributions don't promise. The limit must be positive, so patches need at least 3
  // pixels a side.
  const auto below = [&](int32_t limit) { return int32_t(random() % uint32_t(limit)); };
  qpf_RectFeature feature;
  feature.patchSize = size;
  feature.tblSize = 16;
  const auto addRect = [&](int32_t x, int32_t y, int32_t width, int32_t height, float weight) {
    for (const int32_t row : {y, y + height})
      for (const int32_t column : {x, x + width})
        feature.idxArr.append(int16_t(row * (size.width + 1) + column));
    feature.wgtArr.append(weight);
  };
  for (int32_t weak = 0; weak < weakCount; ++weak) {
    const int32_t width = 1 + below(size.width / 3), height = 1 + below(size.height / 3);
    const int32_t x = below(size.width - 2 * width + 1), y = below(size.height - 2 * height + 1);
    // A whole number of 64ths, which a float holds exactly: an area of 6 gives (21 + 1) / 64.
    const float weight = float(128 / (width * height) + 1) / 64;
    addRect(x, y, 2 * width, 2 * height, weight);
    // Even classifiers take the left half and odd ones the upper half. Twice the weight on half
    // the area cancels the whole rectangle on a uniform patch.
    addRect(x, y, width << weak % 2, 2 * height >> weak % 2, -2 * weight);
    feature.cntArr.append(2);
    feature.thrArr.append(-7.5f + float(below(100)) / 64);
    for (int32_t bin = 0; bin < feature.tblSize; ++bin)
      feature.actArr.append(float(below(2001) - 1000) / 997);
  }
  return feature;
}

// A cascade whose stages, of these sizes, each reject about half of the windows that reach them at
// the scanner's scale.
inline qpf_RectFeature randomCascade(qpf_SatScanner& scanner, const std::vector<int32_t>& stages,
                                     std::mt19937& random) {
  int32_t weakCount = 0;
  for (const int32_t size : stages) weakCount += size;
  qpf_RectFeature cascade = randomRectFeature(scanner.patchSize(), weakCount, random);

  std::vector<std::pair<int32_t, int32_t>> alive;
  scanner.resetPosition();
  do alive.emplace_back(scanner.x(), scanner.y());
  while (scanner.nextPosition(2));

  kbs_FloatArr thresholds;
  for (const int32_t size : stages) {
    // Only the last classifier of a stage gets a real threshold. Stages of 2 and 3 give low,
    // median, low, low, median.
    for (int32_t i = 0; i < size; ++i) thresholds.append(-1e20f);
    qpf_RectFeature soFar = cascade;
    // Cut after the current stage and still without rejection thresholds, so the activity is the
    // sum over the classifiers so far.
    soFar.cntArr.resize(thresholds.size());
    const auto sumAt = [&](std::pair<int32_t, int32_t> position) {
      scanner.setPosition(position.first, position.second);
      return scanner.windowActivity(soFar, 0);
    };
    kbs_FloatArr sums;
    for (const auto& position : alive) sums.append(sumAt(position));
    const float median = thresholds[thresholds.size() - 1] = sums.quantile(0.5f);
    // Sums equal to the median survive, as the largest sum does, so a later stage has windows to
    // measure.
    std::erase_if(alive, [&](const auto& position) { return sumAt(position) < median; });
  }
  cascade.rejArr = thresholds;
  return cascade;
}

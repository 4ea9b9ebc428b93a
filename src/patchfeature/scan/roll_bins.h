// n features, trained for the rolls k * 90 / n, cover the whole circle when they are turned by
// quarters. Angles are degrees, clockwise in the picture.
#pragma once

#include <cstdint>
#include <vector>

struct qpf_RollRange {
  float start = 0;
  float width = 0;

  bool operator==(const qpf_RollRange&) const = default;
};

struct qpf_RollBin {
  float roll;
  int32_t feature;
  int32_t quarterTurns;  // -2 to 1
};

inline float qpf_rollStep(int32_t features) { return float(90.0 / features); }

// The bins that reach into the range around the circle, in rising order.
inline std::vector<qpf_RollBin> qpf_rollBins(int32_t features, const qpf_RollRange& range) {
  const float step = qpf_rollStep(features);
  const float low = range.start - step / 2;
  const float high = range.start + range.width + step / 2;
  const auto covers = [&](float roll) { return low < roll && roll < high; };
  std::vector<qpf_RollBin> bins;
  for (int32_t bin = 0; bin < 4 * features; ++bin) {
    const float roll = float(bin - 2 * features) * step;
    if (range.width >= 360 || covers(roll) || covers(roll + 360) || covers(roll - 360))
      bins.push_back({roll, bin % features, bin / features - 2});
  }
  return bins;
}

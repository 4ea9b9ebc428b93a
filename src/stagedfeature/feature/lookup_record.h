// What the quad and the wave weak classifiers share. Each is normalised by the contrast of its own
// region, not by that of the patch, and finds its activation through a table of thresholds.
#pragma once

#include <algorithm>
#include <optional>

#include "kernel/runtime/convert.h"
#include "stagedfeature/family.h"
#include "stagedfeature/feature/record.h"

template <class Family>
class qsf_LookupRecord : public qsf_CellGrid {
 public:
  static constexpr int32_t binCount = 16;

  uint8_t color = 0;  // the channel; always 0 in the grey family
  uint8_t actShift = 0;
  float argWeight = 0;  // The thresholds are compared with (response + argOffset) * argWeight.
  float argOffset = 0;
  std::array<uint8_t, binCount - 1> thrArr = {};
  std::array<int8_t, binCount> actArr = {};

  float activityOf(float response) const {
    const float argument = (response + argOffset) * argWeight;
    // The thresholds are bytes, so nothing is lost by the limits. NaN is below them all.
    const int32_t level = argument > -1 ? krt_roundToInt32(std::min(argument, 256.0f)) : -1;
    size_t bin = 0;
    for (size_t step = binCount / 2; step > 0; step /= 2)
      if (level >= thrArr[bin + step - 1]) bin += step;
    return float(int32_t(uint32_t(actArr[bin]) << (actShift % 32))) * (1.0f / 65536);
  }

 protected:
  // The corners of the record's cells in one integral image.
  struct Corners {
    const uint32_t* origin;
    int32_t columnStep, rowStep;

    uint32_t at(int32_t row, int32_t column) const {
      return origin[row * rowStep + column * columnStep];
    }
    uint32_t sum(int32_t row, int32_t column, int32_t cells) const {  // of cells x cells
      return at(row, column) - at(row, column + cells) - at(row + cells, column) +
             at(row + cells, column + cells);
    }
  };
  Corners cornersIn(const uint32_t* patchCorner, int32_t intWidth) const {
    return {patchCorner + y * intWidth + x * Family::entriesPerPixel + color,
            w * Family::entriesPerPixel, h * intWidth};
  }

  struct Region {
    float sum;
    float spread;  // the variance of a pixel, times the squared number of pixels
  };
  // The region under cols x cols cells; nothing when its variance is not above the minimum.
  std::optional<Region> measureRegion(const Corners& linear, const Corners& squared, int32_t cols,
                                      float minVariance) const {
    if (cols <= 0 || w == 0 || h == 0) return std::nullopt;
    const float pixels = float(int64_t(cols) * cols * w * h);
    const float sum = float(linear.sum(0, 0, cols));
    const float spread = float(squared.sum(0, 0, cols)) * pixels - sum * sum;
    if (pixels * pixels * minVariance >= spread) return std::nullopt;
    return Region{sum, spread};
  }

  // The number is streamed as a `Stored`, and tested before it is narrowed to a byte.
  template <class Stored>
  void colorField(kbs_FieldIo& io) {
    if constexpr (Family::colour) {
      Stored number = color;
      io("color = ", number);
      krt_require(number < Family::entriesPerPixel);
      color = uint8_t(number);
    }
  }

  void lookupFields(kbs_FieldIo& io) {
    inlineField(io, "arg weight = ", argWeight);
    io("arg offset = ", argOffset);
    tableField(io, "thr arr = (", thrArr);
    tableField(io, "act arr = (", actArr);
    io("act shift = ", actShift);
  }
};

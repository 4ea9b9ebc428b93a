// How the two scores of twin cues become one. A first score that is clearly low or clearly high
// decides alone; only in the band between is the second one computed and mixed in. Each of the
// three ranges is mapped linearly onto its part of the result's scale:
//
//   first score   lowerBound1 ... lowerThr1 ... upperThr1 ... upperBound1
//   result        minSim      ... lowerSim  ... upperSim  ... maxSim
#pragma once

#include <cstdint>
#include <optional>

class kbs_FieldIo;

struct qfh_TwinFusion {
  float lowerBound1 = 0;
  float upperBound1 = 0;
  float lowerBound2 = 0;  // the range of the second score
  float upperBound2 = 0;
  float lowerThr1 = 0;
  float upperThr1 = 0;
  float minSim = 0;
  float lowerSim = 0;
  float upperSim = 0;
  float maxSim = 0;
  float weight1 = 0;  // of the two scores in the band
  float weight2 = 0;

  // `secondScore()` gives a std::optional<float> and is called only in the band. An empty range
  // gives its lowest result, except the high range, which gives maxSim.
  template <class SecondScore>
  float fuse(float first, const SecondScore& secondScore) const {
    if (first < lowerThr1) return inLowRange(first);
    if (first > upperThr1) return inHighRange(first);
    const std::optional<float> second = secondScore();
    return second ? inBand(first, *second) : inBand(first);
  }

  // Its owners pad the labels to different widths.
  void fields(kbs_FieldIo& io, int32_t labelWidth, int32_t weightLabelWidth);

 private:
  float inLowRange(float first) const;
  float inHighRange(float first) const;
  float inBand(float first) const;
  float inBand(float first, float second) const;
};

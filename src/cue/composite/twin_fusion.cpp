#include "cue/composite/twin_fusion.h"

#include <algorithm>
#include <cstring>

#include "kernel/basic/field_io.h"

namespace {

struct Range {
  float low;
  float high;
};

float mapLinearly(float value, Range from, Range to, float fractionIfEmpty = 0) {
  const float span = from.high - from.low;
  if (span == 0) return to.low + (to.high - to.low) * fractionIfEmpty;
  return to.low + (to.high - to.low) * (value - from.low) / span;
}

}  // namespace

float qfh_TwinFusion::inLowRange(float first) const {
  return mapLinearly(std::max(lowerBound1, first), {lowerBound1, lowerThr1}, {minSim, lowerSim});
}

float qfh_TwinFusion::inHighRange(float first) const {
  return mapLinearly(std::min(upperBound1, first), {upperThr1, upperBound1}, {upperSim, maxSim}, 1);
}

float qfh_TwinFusion::inBand(float first) const {
  return mapLinearly(first, {lowerThr1, upperThr1}, {lowerSim, upperSim});
}

float qfh_TwinFusion::inBand(float first, float second) const {
  const Range mixed = {weight1 * lowerThr1 + weight2 * lowerBound2,
                       weight1 * upperThr1 + weight2 * upperBound2};
  const float score = std::max(std::min(weight2 * second + weight1 * first, mixed.high), mixed.low);
  return mapLinearly(score, mixed, {lowerSim, upperSim});
}

void qfh_TwinFusion::fields(kbs_FieldIo& io, int32_t labelWidth, int32_t weightLabelWidth) {
  const auto field = [&](const char* label, float& value, int32_t width) {
    io.label(label);
    for (int32_t column = int32_t(std::strlen(label)); column < width; ++column) io.text(" ");
    io.value(value);
    io.lineEnd();
  };
  field("ls 1 bound =", lowerBound1, labelWidth);
  field("us 1 bound =", upperBound1, labelWidth);
  field("ls 2 bound =", lowerBound2, labelWidth);
  field("us 2 bound =", upperBound2, labelWidth);
  field("ls 1 thr =", lowerThr1, labelWidth);
  field("us 1 thr =", upperThr1, labelWidth);
  field("min sim =", minSim, labelWidth);
  field("lth sim =", lowerSim, labelWidth);
  field("uth sim =", upperSim, labelWidth);
  field("max sim =", maxSim, labelWidth);
  field("wgt 1 =", weight1, weightLabelWidth);
  field("wgt 2 =", weight2, weightLabelWidth);
}

/*
 * Builds, compares and streams banks of Gabor kernels, and finds where their levels begin. A bank
 * is either computed from six numbers by `init` or listed kernel by kernel after `setSize`, and
 * the flag `parametric` decides which form is compared and streamed. The level searches rely on
 * the lengths in absKArr, which have to be recomputed whenever kArr changes.
 */
#include "gabor/gabor_param.h"

#include <cmath>
#include <numbers>

#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_GaborParam, kbs_Object);

void kgc_GaborParam::init(int32_t levelCount, int32_t directionCount, double max, double ratio,
                          double envelope, double extent) {
  // The product is taken in 64 bits, since 65536 levels of 65536 directions would wrap to 0 in 32
  // bits and pass the check.
  const int64_t count = int64_t(levelCount) * directionCount;
  krt_require(levelCount >= 0 && directionCount >= 0 && count <= kgc_MAX_KERNELS);
  setSize(int32_t(count));
  // Without directions the count is 0 for any number of levels, so the second condition saves a
  // long empty loop. With max 2 and ratio 0.5 the levels get the lengths 2, 1 and 0.5; four
  // directions lie at 0, 45, 90 and 135 degrees.
  for (int32_t level = 0, i = 0; level < levelCount && directionCount > 0; ++level) {
    const double length = std::pow(ratio, level) * max;
    for (int32_t direction = 0; direction < directionCount; ++direction, ++i) {
      const double angle = direction * std::numbers::pi / directionCount;
      kArr[i] = {float(std::cos(angle) * length), float(std::sin(angle) * length)};
    }
  }
  setAbsK();
  sigmaArr.fill(float(envelope));
  precisionArr.fill(float(extent));

  // These come last because `setSize` resets both flags.
  parametric = true;
  decreasing = 1.0 >= ratio;
  levels = levelCount;
  directions = directionCount;
  maximum = float(max);
  factor = float(ratio);
  sigma = float(envelope);
  precision = float(extent);
}

void kgc_GaborParam::setSize(int32_t count) {
  kArr.setSize(count);
  absKArr.setSize(count);
  sigmaArr.setSize(count);
  precisionArr.setSize(count);
  parametric = decreasing = false;
}

void kgc_GaborParam::setAbsK() {
  absKArr.setSize(kArr.size());
  for (int32_t i = 0; i < kArr.size(); ++i) absKArr[i] = float(kArr[i].norm());
}

void kgc_GaborParam::requireEnvelopes() const {
  krt_require(sigmaArr.size() >= kArr.size() && precisionArr.size() >= kArr.size());
}

// A level begins where the wave vectors become shorter.
static bool levelStartsAt(const kbs_FloatArr& absK, int32_t i) {
  // The lengths within a level differ by rounding, as they are computed back from float
  // components; the margin keeps that from looking like a new level.
  return absK[i - 1] > absK[i] + 0.001f;
}

int32_t kgc_GaborParam::levelStart(int32_t level) const {
  krt_require(decreasing);
  if (level == 0) return 0;
  const int32_t count = kernelCount();
  if (count < 2) return 1;
  // Counts the drops in length from the front. For the lengths 4 4 2 2 1 1, level 1 starts at 2
  // and level 2 at 4; a level past the last gives the kernel count.
  int32_t found = 0;
  for (int32_t i = 1; i < count; ++i)
    if (levelStartsAt(absKArr, i) && ++found == level) return i;
  return count;
}

int32_t kgc_GaborParam::levelStartFromEnd(int32_t count) const {
  krt_require(decreasing);
  if (count == 0) return kernelCount();
  if (kernelCount() < 2) return kernelCount() - 1;
  // The same search from the back: for 4 4 2 2 1 1 a count of 1 gives 4, and a count of 3 or more
  // gives 0.
  int32_t found = 0;
  for (int32_t i = kernelCount() - 1; i > 0; --i)
    if (levelStartsAt(absKArr, i) && ++found == count) return i;
  return 0;
}

bool kgc_GaborParam::matches(const kgc_GaborParam& other, bool withPrecision) const {
  // A computed bank never matches a listed one, even if their kernels agree.
  if (parametric != other.parametric) return false;
  if (parametric) {
    return levels == other.levels && directions == other.directions &&
           kts_near(maximum, other.maximum) && kts_near(factor, other.factor) &&
           kts_near(sigma, other.sigma) && (!withPrecision || kts_near(precision, other.precision));
  }
  return decreasing == other.decreasing && kArr == other.kArr &&
         sigmaArr.approxEqual(other.sigmaArr) &&
         (!withPrecision || precisionArr.approxEqual(other.precisionArr));
}

bool kgc_GaborParam::operator==(const kbs_Object& other) const {
  const kgc_GaborParam* bank = kbs_maybe<kgc_GaborParam>(&other);
  return bank && matches(*bank, true);
}

bool kgc_GaborParam::equalKernels(const kgc_GaborParam& other) const {
  return matches(other, false);
}

void kgc_GaborParam::clear() {
  kArr.clear();
  absKArr.clear();
  sigmaArr.clear();
  precisionArr.clear();
}

void kgc_GaborParam::fields(kbs_FieldIo& io) {
  io.version(100);
  if (!io.isText()) {
    io.value(parametric);
    io.value(decreasing);
  } else if (io.reading()) {
    // Text holds no flags, so the next keyword tells which form follows.
    parametric = !io.in().peekKeyword("k arr");
  }

  if (parametric) {
    io("levels =     ", levels);
    io("directions = ", directions);
    io("maximum =    ", maximum);
    io("factor =     ", factor);
    io("sigma =      ", sigma);
    io("precision =  ", precision);
    if (io.reading()) init(levels, directions, maximum, factor, sigma, precision);
    return;
  }

  io("k arr =         ", kArr);
  io("sigma arr =     ", sigmaArr);
  io("precision arr = ", precisionArr);
  if (io.writing()) return;
  levels = directions = 0;
  maximum = factor = sigma = precision = 0;
  setAbsK();
  if (!io.isText()) return;
  // Text leaves the order to be derived: a length more than about 0.1% above the one before it
  // makes the bank not decreasing. Zero lengths are skipped, as they can't be divided by.
  decreasing = true;
  for (int32_t i = 1; i < kernelCount(); ++i)
    if (absKArr[i] > 0 && absKArr[i - 1] / absKArr[i] < 0.999) decreasing = false;
}

// With a = |k|^2 / sigma^2, and d the way from the point to the centre of a pixel, the response is
//
//   a * sum of (grey - mean) * exp(-a |d|^2 / 2) * exp(-i k d)
//
// over a disc. The envelope is the product of a weight for the column and one for the row, and the
// phase grows by whole steps, so a pixel costs one look-up and a few integer products. The mean is
// taken out afterwards, from the sums of the kernel and of the pixels.
//
// Integers may be added in any order. So the disc is cut into upright strips, one column to a lane,
// and all that depends on the column stays in registers on the way down.
#include "featurevector/cuemodel/gabor_response.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "featurevector/cuemodel/gabor_lanes.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfv_Gabor, kbs_Object);

namespace {

constexpr double phaseUnitsPerRadian = 10430.378;  // a full turn is 65536
constexpr int32_t subPixels = 64;                  // the disc is tested in 1/64 pixel
constexpr int32_t mostLanes = 8;

// The columns, or the rows, of the window around the disc.
struct Axis {
  Axis(float centre, float radius, int32_t imageSize) {
    const auto clipped = [&](float edge) {  // NaN gives 0
      return edge > 0 ? krt_roundToInt32(std::min<double>(edge, imageSize)) : 0;
    };
    first = clipped(centre - radius);
    count = clipped(centre + radius) - first;
    offset = float(first) - centre + 0.5f;
    discOffset = krt_roundToInt32(subPixels * offset);
  }

  int64_t discPosition(int32_t i) const { return discOffset + int64_t(subPixels) * i; }
  int64_t discSquare(int32_t i) const {  // saturates at 2^62
    const int64_t distance = std::min(std::abs(discPosition(i)), int64_t(1) << 31);
    return distance * distance;
  }
  int64_t largestDiscSquare() const { return std::max(discSquare(0), discSquare(count)); }

  int32_t first;
  int32_t count;
  float offset;        // from the point to the first pixel's centre
  int32_t discOffset;  // the same in sub-pixels
  uint32_t phaseStep = 0;
  const int16_t* weights = nullptr;
};

struct Kernel {
  Axis x, y;
  int64_t discSquare = 0;  // the squared radius of the disc, in sub-pixels
  uint32_t firstPhase = 0;
  const uint32_t* waves = nullptr;

  uint32_t phase(int32_t column, int32_t row) const {
    return firstPhase + x.phaseStep * uint32_t(column) + y.phaseStep * uint32_t(row);
  }
};

template <class Number>
struct Sums {
  Number cosine{}, sine{};  // of the kernel
  Number greyCosine{}, greySine{};
  Number grey{}, pixels{};
};

// From the 30 fraction bits of three table values to 10.
template <class Number>
KRT_INLINE Number rounded(const Number& product) {
  return (product + 0x80000) >> 20;
}

// `step` is the argument of the Gaussian for one pixel, with 15 fraction bits.
void setEnvelope(const kbs_ShortArr& gaussTable, int32_t step, Axis& axis, kbs_ShortArr& weights) {
  weights.setSize(axis.count);
  int64_t argument = int64_t(krt_roundToInt32(axis.offset * float(step))) + 128;
  for (int16_t& weight : weights) {
    weight = gaussTable[512 + std::clamp<int64_t>(argument >> 8, -512, 511)];
    argument += step;
  }
  axis.weights = weights.data();
}

Sums<int64_t> sumPixelByPixel(const Kernel& kernel, const kim_ByteImage& image) {
  Sums<int64_t> sums;
  for (int32_t row = 0; row < kernel.y.count; ++row) {
    const uint8_t* pixels = image.row(kernel.y.first + row) + kernel.x.first;
    const int64_t rest = kernel.discSquare - kernel.y.discSquare(row);
    for (int32_t column = 0; column < kernel.x.count; ++column) {
      if (kernel.x.discSquare(column) >= rest) continue;
      const int32_t envelope = kernel.x.weights[column] * kernel.y.weights[row];
      const uint32_t wave = kernel.waves[kernel.phase(column, row) >> 8 & 255];
      const int32_t cosine = rounded(int16_t(wave) * envelope);
      const int32_t sine = rounded(int16_t(wave >> 16) * envelope);
      sums.cosine += cosine;
      sums.sine += sine;
      sums.greyCosine += cosine * pixels[column];
      sums.greySine += sine * pixels[column];
      sums.grey += pixels[column];
      ++sums.pixels;
    }
  }
  return sums;
}

// Lanes hold 32 bits, and a strip must lie inside the image.
bool fitsIntoLanes(const Kernel& kernel, const kim_ByteImage& image) {
  constexpr int64_t limit = int64_t(1) << 30;
  return image.width() >= mostLanes && kernel.discSquare < limit &&
         kernel.x.largestDiscSquare() < limit && kernel.y.largestDiscSquare() < limit;
}

template <class L>
struct Strip {
  // At the right border of the image the strip begins further left, with some lanes idle.
  KRT_INLINE Strip(const Kernel& kernel, int32_t column, int32_t imageWidth)
      : firstColumn(std::min(column, imageWidth - L::count - kernel.x.first)) {
    int32_t laneWeights[L::count] = {}, laneRests[L::count] = {};
    for (int32_t i = column; i < std::min(firstColumn + L::count, kernel.x.count); ++i) {
      const auto position = int32_t(kernel.x.discPosition(i));
      const int32_t rest = int32_t(kernel.discSquare) - position * position;
      laneWeights[i - firstColumn] = kernel.x.weights[i];
      laneRests[i - firstColumn] = rest;
      largestRest = std::max(largestRest, rest);
    }
    weights = krt_load<typename L::Ints>(laneWeights);
    rests = krt_load<typename L::Ints>(laneRests);
  }

  int32_t firstColumn;
  typename L::Ints weights;
  typename L::Ints rests;  // the squared radius less each column's squared distance
  int32_t largestRest = 0;
};

template <class L>
KRT_INLINE void addStrip(const Kernel& kernel, const Strip<L>& strip, const kim_ByteImage& image,
                         Sums<typename L::Ints>& sums) {
  using Ints = typename L::Ints;
  const int32_t reach = int32_t(std::sqrt(float(strip.largestRest))) + 1;
  const int32_t firstRow = std::max((-reach - kernel.y.discOffset) / subPixels, 0);
  const int32_t endRow = std::min((reach - kernel.y.discOffset) / subPixels + 1, kernel.y.count);
  for (int32_t row = firstRow; row < endRow; ++row) {
    const int32_t position = kernel.y.discOffset + subPixels * row;
    const Ints inside = strip.rests > position * position;
    const uint8_t* pixels = image.row(kernel.y.first + row) + (kernel.x.first + strip.firstColumn);
    const Ints grey = qfv_loadPixels<L>(pixels) & inside;
    const Ints waves =
        qfv_lookUp<L>(kernel.waves, kernel.phase(strip.firstColumn, row), kernel.x.phaseStep) &
        inside;
    // The row's weight in one half of a lane picks that half of the wave.
    const Ints weight = Ints{} + int32_t(kernel.y.weights[row]);
    const Ints cosine = rounded(qfv_multiplyPairs<L>(waves, weight) * strip.weights);
    const Ints sine = rounded(qfv_multiplyPairs<L>(waves, weight << 16) * strip.weights);
    sums.cosine += cosine;
    sums.sine += sine;
    sums.greyCosine += qfv_multiplyPairs<L>(cosine, grey);
    sums.greySine += qfv_multiplyPairs<L>(sine, grey);
    sums.grey += grey;
    sums.pixels -= inside;
  }
}

template <class L>
KRT_INLINE void addLanes(const Sums<typename L::Ints>& lanes, Sums<int64_t>& sums) {
  for (int32_t i = 0; i < L::count; ++i) {
    sums.cosine += lanes.cosine[i];
    sums.sine += lanes.sine[i];
    sums.greyCosine += lanes.greyCosine[i];
    sums.greySine += lanes.greySine[i];
    sums.grey += lanes.grey[i];
    sums.pixels += lanes.pixels[i];
  }
}

Sums<int64_t> sumInStrips(const Kernel& kernel, const kim_ByteImage& image) {
  return krt_wide<krt_SSE42, krt_AVX2>([&]<class L>(L) KRT_INLINE_LAMBDA {
    // A pixel adds less than 2^18, and a window that fits into lanes has at most 1024 rows.
    constexpr int32_t columnsWithoutOverflow = 8 * L::count;
    Sums<int64_t> sums;
    for (int32_t first = 0; first < kernel.x.count; first += columnsWithoutOverflow) {
      const int32_t end = std::min(first + columnsWithoutOverflow, kernel.x.count);
      Sums<typename L::Ints> lanes;
      for (int32_t column = first; column < end; column += L::count)
        addStrip(kernel, Strip<L>(kernel, column, image.width()), image, lanes);
      addLanes<L>(lanes, sums);
    }
    return sums;
  });
}

int64_t discSquareOf(float squaredRadius) {
  const float square = subPixels * subPixels * squaredRadius;
  return square < 0x1p31f ? krt_roundToInt32(square) : krt_toInt64(std::min(square, 0x1p62f));
}

uint32_t phaseOf(float radians) {
  return uint32_t(krt_roundToInt32(radians * phaseUnitsPerRadian));
}

}  // namespace

void qfv_Gabor::init() {
  if (initialised) return;
  sineTable.setSize(256);
  for (int32_t i = 0; i < 256; ++i)
    sineTable[i] = int16_t(krt_roundToInt32(1024 * std::sin(2 * std::numbers::pi * i / 256)));
  for (uint32_t i = 0; i < 256; ++i)
    waveTable[i] = uint16_t(sineTable[(i + 64) % 256]) | uint32_t(sineTable[i]) << 16;
  gaussTable.setSize(1024);
  for (int32_t i = 0; i < 1024; ++i) {
    const double t = (i - 512) / 128.0;
    gaussTable[i] = int16_t(krt_roundToInt32(1024 * std::exp(-t * t)));
  }
  rowWeights.setSize(256);
  columnWeights.setSize(256);
  initialised = true;
}

void qfv_Gabor::clear() {
  for (kbs_ShortArr* array : {&sineTable, &gaussTable, &rowWeights, &columnWeights}) array->clear();
  initialised = false;
}

void qfv_Gabor::fields(kbs_FieldIo& io) { io.bareVersion(100); }

kbs_Complex qfv_gaborResponse(qfv_Gabor& tables, const kim_ByteImage& image,
                              const kts_Float2DVec& point, const kts_Float2DVec& wave, float sigma,
                              float logPrecision) {
  const float waveSquare = wave.x * wave.x + wave.y * wave.y;
  if (waveSquare == 0 || sigma * sigma == 0) return {};
  const float steepness = waveSquare / (sigma * sigma);
  const float squaredRadius = float(2.0 * logPrecision / steepness);
  const float radius = std::sqrt(squaredRadius);
  Kernel kernel{Axis(point.x, radius, image.width()), Axis(point.y, radius, image.height())};
  if (kernel.x.count <= 0 || kernel.y.count <= 0) return {};

  tables.init();
  const int32_t envelopeStep = krt_roundToInt32(std::sqrt(steepness / 2.0) * 32768);
  setEnvelope(tables.gaussTable, envelopeStep, kernel.x, tables.rowWeights);
  setEnvelope(tables.gaussTable, envelopeStep, kernel.y, tables.columnWeights);
  kernel.discSquare = discSquareOf(squaredRadius);
  // Half a step of the table more, so that cutting off the low bits rounds.
  kernel.firstPhase = phaseOf(kernel.y.offset * wave.y + kernel.x.offset * wave.x) + 128;
  kernel.x.phaseStep = phaseOf(wave.x);
  kernel.y.phaseStep = phaseOf(wave.y);
  kernel.waves = tables.waveTable.data();

  const Sums<int64_t> sums =
      fitsIntoLanes(kernel, image) ? sumInStrips(kernel, image) : sumPixelByPixel(kernel, image);
  const float mean = sums.pixels > 0 ? float(sums.grey) / 1024 / float(sums.pixels) : 0;
  return {steepness * (float(sums.greyCosine) / 1024 - float(sums.cosine) * mean),
          -steepness * (float(sums.greySine) / 1024 - float(sums.sine) * mean)};
}

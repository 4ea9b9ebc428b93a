/*
 * Measures how strongly the cells of a grid follow a plane wave, and turns the wave along with a
 * rotated or mirrored patch. response takes cell sums from integral images, removes their mean,
 * weights them and correlates them with sine and cosine from shared tables. Phases are bytes, so
 * they wrap around after a full turn. checkFit has to pass before response runs, because the
 * weight look-ups there do not check their index.
 */
#include "stagedfeature/feature/wave_record.h"

#include <cmath>
#include <numbers>

#include "kernel/runtime/module_registry.h"

namespace {

constexpr int32_t fullTurn = 256;
constexpr int32_t lastGaussIndex = 256;

// The models were trained with tables of nine decimal places.
struct WaveTables {
  WaveTables() {
    const auto nineDecimals = [](double value) { return float(std::round(value * 1e9) / 1e9); };
    for (int32_t i = 0; i <= lastGaussIndex; ++i) {
      // Maps index 0 to -1, 128 to 0 and 256 to 1, so the curve weighs 1 in the middle and
      // exp(-9), about 0.000123, at both ends.
      const double distance = (i - 128) / 128.0;
      gauss[i] = nineDecimals(std::exp(-9 * distance * distance));
    }
    for (int32_t i = 0; i < fullTurn; ++i)
      sines[i] = nineDecimals(std::sin(2 * std::numbers::pi * i / fullTurn));
    // In double, the sine of half a turn comes to about 1.22e-16, which the rounding above turns
    // into 0. This entry keeps the unrounded value.
    sines[fullTurn / 2] = 1.22515e-16f;
  }

  float sine(uint8_t phase) const { return sines[phase]; }
  // The cosine is the sine a quarter turn ahead. The cast wraps the index: phase 200 reads entry
  // 264 - 256 = 8.
  float cosine(uint8_t phase) const { return sines[uint8_t(phase + fullTurn / 4)]; }

  float gauss[lastGaussIndex + 1];
  float sines[fullTurn];
};

const WaveTables& waveTables() {
  // Built on the first call and shared by all records; the language runs this initialisation once
  // even if several threads arrive together.
  static const WaveTables tables;
  return tables;
}

// The phase of the first cell when the middle of the grid has phase 0.
uint8_t firstPhase(int8_t step, int32_t cols) {
  // With an even cols the middle lies between two cells, hence the extra half step. For step 10,
  // four cells get phases -15, -5, 5 and 15, while five cells get -20 to 20.
  return uint8_t((cols % 2 == 0 ? step >> 1 : 0) - step * (cols / 2));
}

int8_t negated(int8_t step) { return int8_t(-step); }  // -128 wraps around to itself

}  // namespace

template <class Family>
void qsf_WaveRecord<Family>::checkFit(int32_t patchWidth, int32_t patchHeight, int32_t cols) const {
  krt_require(this->gridFits(cols, cols, patchWidth, patchHeight));
  // The last cell has the highest index. Five cells with start 0 and step 64 end at 256, which
  // just fits.
  krt_require(gaussStart + (int64_t(cols) - 1) * gaussStep <= lastGaussIndex);
}

template <class Family>
float qsf_WaveRecord<Family>::response(const uint32_t* linearCorner, const uint32_t* squaredCorner,
                                       int32_t intWidth, int32_t cols, float minVariance,
                                       float meanFactor) const {
  const auto linear = this->cornersIn(linearCorner, intWidth);
  const auto region =
      this->measureRegion(linear, this->cornersIn(squaredCorner, intWidth), cols, minVariance);
  if (!region) return 0;

  const WaveTables& tables = waveTables();
  const auto weight = [&](int32_t i) {
    return gaussStep == 0 ? 1.0f : tables.gauss[gaussStart + i * gaussStep];
  };
  // The pixel sum of the region shared out over its cells, so that an even brightness adds nothing
  // to the correlation.
  const float meanCell = region->sum * meanFactor;
  const int32_t origin = firstPhase(kx, cols) + firstPhase(ky, cols);
  float sineSum = 0, cosineSum = 0;
  for (int32_t row = 0; row < cols; ++row) {
    float rowSine = 0, rowCosine = 0;
    for (int32_t column = 0; column < cols; ++column) {
      const float cell = (float(int32_t(linear.sum(row, column, 1))) - meanCell) * weight(column);
      // The conversion takes the phase modulo 256, also for negative steps and for an origin above
      // 255.
      const uint8_t phase = uint8_t(origin + column * kx + row * ky);
      rowSine += tables.sine(phase) * cell;
      rowCosine += tables.cosine(phase) * cell;
    }
    // The row's weight is common to its cells, so it is applied once to the row's sums.
    sineSum += rowSine * weight(row);
    cosineSum += rowCosine * weight(row);
  }
  // Another phase of the same wave moves strength between the two sums but leaves the total of
  // their squares unchanged.
  return (sineSum * sineSum + cosineSum * cosineSum) / region->spread;
}

template <class Family>
void qsf_WaveRecord<Family>::transform(qsf_PatchTransform transform, uint8_t side, uint8_t cols) {
  this->moveGrid(transform, cols, cols, side);
  switch (transform) {
    // A wave of (3, 5) becomes (-5, 3) here, and rotateMinus90 turns that back into (3, 5).
    case qsf_PatchTransform::rotate90:
      kx = negated(std::exchange(ky, kx));
      break;
    case qsf_PatchTransform::rotateMinus90:
      ky = negated(std::exchange(kx, ky));
      break;
    case qsf_PatchTransform::mirrorX:
      kx = negated(kx);
      break;
    case qsf_PatchTransform::mirrorY:
      ky = negated(ky);
      break;
  }
}

template <class Family>
void qsf_WaveRecord<Family>::fields(kbs_FieldIo& io) {
  this->gridFields(io);
  this->inlineField(io, "kx = ", kx);
  io("ky = ", ky);
  this->inlineField(io, "gauss start = ", gaussStart);
  this->inlineField(io, "gauss step = ", gaussStep);
  this->lookupFields(io);
  this->template colorField<uint32_t>(io);
}

template class qsf_WaveRecord<qcf_ColourFamily>;
template class qsf_WaveRecord<qlf_GreyFamily>;

const kbs_ClassId& qcf_WaveData::descriptor() {
  static const kbs_ClassId& registered = kbs_classByName("qcf_WaveData");
  return registered;
}

const kbs_ClassId& qlf_CompactWaveData::descriptor() {
  static const kbs_ClassId& registered = kbs_classByName("qlf_CompactWaveData");
  return registered;
}

// Rectangle cascades and pictures for tests: random ones, and one made by hand.
#pragma once

#include <random>

#include "stagedfeature/feature/rect_feature.h"
#include "support/pictures.h"

// Both ends are included: 0 to 3 is random() % 4. The plain remainder gives the same numbers with
// every standard library, which std::uniform_int_distribution does not promise. A highest of
// lowest - 1 would divide by zero.
inline int32_t randomFrom(std::mt19937& random, int32_t lowest, int32_t highest) {
  return lowest + int32_t(random() % uint32_t(highest - lowest + 1));
}

// Every second table has a single step, and some activations wrap around.
template <class Record>
Record randomRecord(std::mt19937& random, int32_t type, int32_t width, int32_t height) {
  // The cast to a byte limits the widths and heights that can be used to 255.
  const auto upTo = [&](int32_t highest) { return uint8_t(randomFrom(random, 0, highest)); };
  Record record;
  // Draws again until set() accepts the rectangle for this shape and patch size.
  for (bool fits = false; !fits;) {
    const uint8_t x = upTo(width), y = upTo(height), w = upTo(3), h = upTo(3);
    fits = record.set(width, height, x, y, w, h, type);
  }
  record.setArgScale(1.5f, 8);
  for (int8_t& activation : record.actArr) activation = int8_t(random());
  if (upTo(1) == 0) {
    // The step lies at 2 to 14, so each side of the 16 entries holds at least two.
    const auto step = record.actArr.begin() + upTo(12) + 2;
    std::fill(record.actArr.begin(), step, int8_t(random()));
    std::fill(step, record.actArr.end(), int8_t(random()));
  }
  // One record in 61 gets a shift from the whole byte range, the others get 6 to 9.
  record.actShift = upTo(60) == 0 ? upTo(255) : upTo(3) + 6;
  return record;
}

// Three stages that hold all 19 shapes between them, and that about half of all windows pass each.
template <class Feature = qlf_CompactRectFeature>
Feature randomCascade(std::mt19937& random, int32_t width, int32_t height) {
  using Record = std::remove_cvref_t<decltype(Feature().records[0])>;
  constexpr int32_t channels = std::is_same_v<Record, qcf_RectData> ? 4 : 1;
  Feature feature;
  feature.width = width;
  feature.height = height;
  feature.invArea = 1.0f / float(width * height);
  feature.poseSpecs.transDev = 0.5f;
  feature.poseSpecs.rollDev = 10;
  // The count runs on through all stages. Their 3 + 7 + 12 = 22 records exceed the 19 shapes, so
  // each shape occurs wherever the count starts.
  int32_t shape = randomFrom(random, 0, qsf_RECT_SHAPE_COUNT);
  float typicalActivity = 0;
  for (const int16_t size : {3, 7, 12}) {
    for (int32_t i = 0; i < size; ++i) {
      // With four channels, shape 5 at i = 6 gives 5 * 4 + 2 = 22.
      const int32_t type = ++shape % qsf_RECT_SHAPE_COUNT * channels + i % channels;
      const Record record = randomRecord<Record>(random, type, width, height);
      // Adds the mean activation of the 16 bins in units of 1 / 65536, since 2^20 is 16 * 2^16.
      for (int32_t bin = 0; bin < 16; ++bin)
        typicalActivity += float(record.activation(bin)) / 0x1p20f;
      feature.records.append(record);
    }
    feature.stageSizeArr.append(size);
    // The sum is not reset between stages, so each threshold lies 0.2 below the mean of the whole
    // activity up to there.
    feature.rejThrArr.append(typicalActivity - 0.2f);
  }
  // Comes last because the stages must already be in the arrays.
  feature.activateAllStages();
  return feature;
}

// Answers to an 8 x 8 window whose upper left quarter alone is bright, with confidence 500.
inline const std::string cornerFeature = R"(qlf_CompactRectFeature 1.00
patch width =    8
patch height =   8
inv area =       0.015625
min variance =   100
stage size arr = kbs_ShortArr size = 2 ( 1, 1 )
rej thr arr =    kbs_FloatArr size = 2 ( 0, 100 )
fpr arr = kbs_FloatArr size = 0 (  )
specs =   qlf_Specs 1.00
tilt =      0
pan =       20
roll =      0
tilt dev =  5
pan dev =   5
roll dev =  10
trans dev = 0.5
scale dev = -1

active stages = 2
x = 0 y = 0 w = 4 h = 4 type = 11
arg offset = 0 arg weight = 0
act arr = (50,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0)
act shift = 17

x = 0 y = 0 w = 4 h = 4 type = 11
arg offset = 134217728 arg weight = 68
act arr = (100,-100,-100,-100,-100,-100,-100,-100,-100,-100,-100,-100,-100,-100,-100,-100)
act shift = 18

)";

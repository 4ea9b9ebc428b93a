// A pattern to plant in pictures, and the text of models that answer to it.
#pragma once

#include <string>
#include <vector>

#include "patchfeature/feature/rect_feature.h"
#include "support/make_graph.h"
#include "support/model_text.h"
#include "support/pictures.h"
#include "support/stream_forms.h"

// 3 x 3 cells of 8 pixels. No turn or mirror maps the pattern onto itself.
inline constexpr bool brightCell[3][3] = {{1, 1, 0}, {0, 1, 1}, {0, 1, 0}};

// The pattern is mirrored first, and then turned clockwise.
inline void plant(kim_ByteImage& picture, int32_t left, int32_t top, int32_t side,
                  int32_t quarterTurns = 0, bool mirrored = false) {
  for (int32_t y = 0; y < side; ++y)
    for (int32_t x = 0; x < side; ++x) {
      int32_t column = 3 * x / side, row = 3 * y / side;
      for (int32_t i = 0; i < quarterTurns; ++i) column = std::exchange(row, 2 - column);
      picture(left + x, top + y) = brightCell[row][mirrored ? 2 - column : column] ? 220 : 40;
    }
}

// One stage for each cell, which must differ clearly and in the right way from the patch's mean.
inline std::string patternFeature() {
  qpf_RectFeature feature;
  feature.patchSize = {24, 24};
  feature.tblSize = 24;
  for (int32_t cell = 0; cell < 9; ++cell) {
    const int32_t corner = cell / 3 * 8 * 25 + cell % 3 * 8;
    for (const int32_t index : {corner, corner + 8, corner + 200, corner + 208, 0, 24, 600, 624})
      feature.idxArr.append(int16_t(index));
    const float sign = brightCell[cell / 3][cell % 3] ? 1 : -1;
    feature.wgtArr.append(sign * 9 / 32).append(-sign / 32);
    feature.cntArr.append(2);
    feature.thrArr.append(0);
    feature.rejArr.append(0);
    for (int32_t bin = 0; bin < 24; ++bin) feature.actArr.append(bin < 11 ? -200 : float(bin - 10));
  }
  return written(feature);
}

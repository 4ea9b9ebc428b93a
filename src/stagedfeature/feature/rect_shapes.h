// The 19 patterns of weighted cells that a rectangle record can have, and their response.
//
// The sum of a cell is a difference of its four corners in the integral image. Neighbouring cells
// share corners, so a pattern is a short list of corners with summed coefficients. The compiler
// works the lists out, and each shape gets code of its own with the coefficients built in.
#pragma once

#include <array>
#include <utility>

#include "kernel/runtime/wide.h"

struct qsf_RectShape {
  int32_t cols;
  int32_t rows;
  int32_t weights[9];  // row by row

  constexpr int32_t weight(int32_t col, int32_t row) const {
    return col >= 0 && col < cols && row >= 0 && row < rows ? weights[row * cols + col] : 0;
  }
  constexpr int32_t cornerCoefficient(int32_t col, int32_t row) const {
    return weight(col, row) - weight(col - 1, row) - weight(col, row - 1) +
           weight(col - 1, row - 1);
  }
};

inline constexpr int32_t qsf_RECT_SHAPE_COUNT = 19;
inline constexpr qsf_RectShape qsf_rectShapes[qsf_RECT_SHAPE_COUNT] = {
    {2, 1, {1, -1}},
    {3, 1, {1, -2, 1}},
    {4, 1, {1, -1, -1, 1}},
    {1, 2, {1, -1}},
    {1, 3, {1, -2, 1}},
    {1, 4, {1, -1, -1, 1}},
    {3, 3, {1, 1, 1, 1, -8, 1, 1, 1, 1}},
    {2, 2, {1, -1, -1, 1}},
    {2, 2, {1, -3, 1, 1}},
    {2, 2, {1, 1, 1, -3}},
    {2, 2, {1, 1, -3, 1}},
    {2, 2, {-3, 1, 1, 1}},
    {3, 2, {1, -5, 1, 1, 1, 1}},
    {3, 2, {1, 1, 1, 1, -5, 1}},
    {2, 3, {1, 1, 1, -5, 1, 1}},
    {2, 3, {1, 1, -5, 1, 1, 1}},
    {3, 2, {1, -1, 1, -1, 1, -1}},
    {2, 3, {1, -1, -1, 1, 1, -1}},
    {1, 1, {1}},
};

// The corners that count, in groups of equal magnitude, so that a group is multiplied only once.
struct qsf_ShapeCorners {
  struct Corner {
    int32_t col = 0;
    int32_t row = 0;
    bool negative = false;
    uint32_t groupFactor = 0;  // set at the last corner of a group
  };
  Corner corners[12];
  size_t count = 0;

  constexpr explicit qsf_ShapeCorners(const qsf_RectShape& shape) {
    constexpr int32_t largestCoefficient = 9;
    for (int32_t magnitude = 1; magnitude <= largestCoefficient; ++magnitude) {
      const size_t groupStart = count;
      for (int32_t row = 0; row <= shape.rows; ++row) {
        for (int32_t col = 0; col <= shape.cols; ++col) {
          const int32_t coefficient = shape.cornerCoefficient(col, row);
          if (coefficient == magnitude || coefficient == -magnitude)
            corners[count++] = {col, row, coefficient < 0, 0};
        }
      }
      if (count > groupStart) corners[count - 1].groupFactor = uint32_t(magnitude);
    }
  }
};

template <int32_t shape>
inline constexpr qsf_ShapeCorners qsf_shapeCorners(qsf_rectShapes[shape]);

// The weighted sum of the cells whose grid starts at `origin` in an integral image; it wraps
// around. The steps are the entries from one corner to the next. Sum is uint32_t, or a vector of
// them for as many windows side by side.
template <int32_t shape, class Sum, size_t next = 0>
KRT_INLINE Sum qsf_shapeResponse(const uint32_t* origin, ptrdiff_t colStep, ptrdiff_t rowStep,
                                 Sum group = Sum()) {
  if constexpr (next == qsf_shapeCorners<shape>.count) {
    return Sum();
  } else {
    constexpr qsf_ShapeCorners::Corner corner = qsf_shapeCorners<shape>.corners[next];
    const Sum entry = krt_load<Sum>(origin + corner.row * rowStep + corner.col * colStep);
    group = corner.negative ? group - entry : group + entry;
    if constexpr (corner.groupFactor == 0)
      return qsf_shapeResponse<shape, Sum, next + 1>(origin, colStep, rowStep, group);
    else
      return group * corner.groupFactor +
             qsf_shapeResponse<shape, Sum, next + 1>(origin, colStep, rowStep);
  }
}

// Calls `body` with the shape as a std::integral_constant.
template <class Body>
KRT_INLINE void qsf_withShape(int32_t shape, const Body& body) {
  [&]<int32_t... shapes>(std::integer_sequence<int32_t, shapes...>) KRT_INLINE_LAMBDA {
    (void)((shape == shapes && (body(std::integral_constant<int32_t, shapes>()), true)) || ...);
  }
  (std::make_integer_sequence<int32_t, qsf_RECT_SHAPE_COUNT>());
}

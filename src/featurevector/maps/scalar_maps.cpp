/*
 * Reduces a feature vector to one number in three ways: by a kernel against a stored vector, by a
 * cascade of thresholded maps, or by a table lookup. The cascade calls other scalar maps in turn
 * and stops at the first failure. The table lookup turns two projections into a column and a row.
 */
#include "featurevector/maps/scalar_maps.h"

#include <algorithm>

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfs_KernelScalarMap, kts_ScalarMap);
KBS_CLASS(qfs_CascadeMap, kts_ScalarMap);
KBS_CLASS(qfs_Hist2DScalarMap, kts_ScalarMap);

float qfs_KernelScalarMap::map(const kts_FloatVec& x) const {
  return kernel.as<kts_ScalarRelation>().relation(x, vec);
}

void qfs_KernelScalarMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("kernel = ", kernel);
  io("vec =    ", vec);
}

float qfs_CascadeMap::map(const kts_FloatVec& x) const {
  if (mapArr.size() == 0) return 1;
  krt_require(thrArr.size() >= mapArr.size());
  const float stages = float(mapArr.size());
  float sum = 0;
  for (int32_t i = 0; i < mapArr.size(); ++i) {
    const float margin = (mapArr[i].as<kts_ScalarMap>().map(x) - thrArr[i]) * 0.5f;
    // The failing margin itself is not counted, while a margin of exactly 0 passes. With three
    // stages and margins 0.2, 0.1 and -0.3, the result is (0.3 - 3) / 3 = -0.9.
    if (margin < 0) return (sum - stages) / stages;
    sum += margin;
  }
  return sum / stages;
}

void qfs_CascadeMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("map arr = ", mapArr);
  io("thr arr = ", thrArr);
}

// NaN gives the first cell.
static int32_t cellOf(const kts_FloatVec& x, const kts_FloatVec& direction, float offset,
                      int32_t cells) {
  krt_require(direction.size() <= x.size() && cells >= 1);
  const float projection = kbs_dotProductFloat(direction.data(), x.data(), direction.size());
  const float fraction = (projection - offset + 1) * 0.5f;
  if (!(fraction > 0)) return 0;
  // Limiting the fraction to 1 before the conversion keeps large projections in integer range.
  // With offset 0, projection 0.5 and 5 cells, the fraction 0.75 times 4 selects cell 3.
  return std::min(krt_roundToInt32(std::min(fraction, 1.0f) * float(cells - 1)), cells - 1);
}

float qfs_Hist2DScalarMap::map(const kts_FloatVec& x) const {
  const int32_t column = cellOf(x, vx, tx, confImage.width());
  const int32_t row = cellOf(x, vy, ty, confImage.height());
  return float(confImage.row(row)[column]) / 256;
}

void qfs_Hist2DScalarMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("vx =         ", vx);
  io("vy =         ", vy);
  io("tx =         ", tx);
  io("ty =         ", ty);
  io("conf image = ", confImage);
}

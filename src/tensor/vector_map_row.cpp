/*
 * Maps the points of row y by one virtual call each, from x = 0 to count - 1.
 */
#include "tensor/float2d_vec.h"
#include "tensor/vector_map.h"

void kts_VectorMap2D::mapRow(int32_t y, int32_t count, kts_Float2DVec* out) const {
  for (int32_t x = 0; x < count; ++x) map(kts_Float2DVec(float(x), float(y)), out[x]);
}

#include "image/preprocess/relative_rect.h"

kts_IntRect kim_relativeRect(const kts_IntRect& rect, const kts_FloatRect& fractions) {
  const int32_t w = rect.width();
  const int32_t h = rect.height();
  const kts_Int2DVec min(krt_toInt32(float(w) * fractions.vecMin.x),
                         krt_toInt32(float(h) * fractions.vecMin.y));
  const kts_Int2DVec max(krt_toInt32((double(fractions.vecMax.x) - 1) * w),
                         krt_toInt32((double(fractions.vecMax.y) - 1) * h));
  return {rect.vecMin + min, rect.vecMax + max};
}

kts_FloatRect kim_relativeFloatRect(const kts_FloatRect& rect, const kts_FloatRect& fractions) {
  const float w = rect.width();
  const float h = rect.height();
  return {rect.vecMin.x + w * fractions.vecMin.x, rect.vecMin.y + h * fractions.vecMin.y,
          float(rect.vecMax.x + (double(fractions.vecMax.x) - 1) * w),
          float(rect.vecMax.y + (double(fractions.vecMax.y) - 1) * h)};
}

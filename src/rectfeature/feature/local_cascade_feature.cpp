/*
 * Hands scoring, drawing and the stage fields to stages_, and adds the patch size, which serves
 * drawing and callers but has no part in a score.
 */
#include "rectfeature/feature/local_cascade_feature.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(krf_LocalCascadeFeature, krf_Feature);

krf_Feature& krf_LocalCascadeFeature::assign(const krf_Feature& other) {
  copy(other);
  return *this;
}

void krf_LocalCascadeFeature::draw(kim_FloatImage& out) const {
  stages_.draw(patchWidth_, patchHeight_, out);
}

float krf_LocalCascadeFeature::evaluate(const kim_IntImage& integral, int32_t x, int32_t y,
                                        float scale) const {
  return stages_.evaluate(integral, x, y, scale, std::nullopt);
}

void krf_LocalCascadeFeature::evaluateRow(const kim_IntImage& integral, const krf_WindowRow& row,
                                          float* scores) const {
  // The mirrored evaluate isn't overridden and so is fatal; this check holds rows to the same
  // rule, even for mode 0.
  krt_require(!row.mirrorMode);
  stages_.evaluateRow(integral, row, scores);
}

void krf_LocalCascadeFeature::fields(kbs_FieldIo& io) {
  io.version(100);
  stages_.fields(io, "feature arr =  ", "thr arr =      ");
  io("patch width =  ", patchWidth_);
  io("patch height = ", patchHeight_);
}

/*
 * Supplies the fallbacks of the two abstract bases: assign changes nothing, evaluateRow scores a
 * row through the virtual evaluate, and the rest stops in krt_fatal.
 */
#include "rectfeature/feature/feature.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(krf_Feature, kbs_Object);
KBS_ABSTRACT_CLASS(krf_ScanFeature, krf_Feature);

krf_Feature& krf_Feature::assign(const krf_Feature&) { return *this; }
const kge_Cluster2D& krf_Feature::refCluster() const { krt_fatal(); }
const kbs_IntArr& krf_Feature::refIdArr() const { krt_fatal(); }
int32_t krf_Feature::patchWidth() const { krt_fatal(); }
int32_t krf_Feature::patchHeight() const { krt_fatal(); }
void krf_Feature::draw(kim_FloatImage&) const { krt_fatal(); }

float krf_Feature::evaluate(const kim_IntImage&, int32_t, int32_t, float, int32_t) const {
  krt_fatal();
}

float krf_Feature::evaluatePatch(const kim_IntImage&, float) const { krt_fatal(); }

void krf_Feature::evaluateRow(const kim_IntImage& integral, const krf_WindowRow& row,
                              float* scores) const {
  // What counts is whether a mode is present, not its value: a row with mode 0 goes to the
  // mirrored form, which is fatal in a class that overrides only the plain one.
  for (const int32_t x : row.xs)
    *scores++ = row.mirrorMode ? evaluate(integral, x, row.y, row.scale, *row.mirrorMode)
                               : evaluate(integral, x, row.y, row.scale);
}

krf_ScanFeature& krf_ScanFeature::assign(const krf_ScanFeature&) { return *this; }
const krf_ScanParam& krf_ScanFeature::scanParam() const { krt_fatal(); }

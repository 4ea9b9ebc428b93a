// What the gender features share that leave the verdict to a patch feature.
#pragma once

#include "kernel/basic/object_arr.h"
#include "kernel/basic/squash.h"
#include "patchfeature/feature/feature.h"

// The activity of the first feature, squeezed into the range from -1 to 1. Fatal unless that is a
// qpf_Feature which fits into the patch.
inline float qgc_judgePatch(const kbs_ObjectArr& features, const uint8_t* patch, int32_t stride,
                            const qpf_Size& size) {
  const auto& feature = features.elementAs<qpf_Feature>(0);
  const qpf_Size own = {feature.patchWidth(), feature.patchHeight()};
  krt_require(own.fitsInto(size) && feature.extent().fitsInto(size));
  return float(kbs_squash(0.01f * feature.patchActivity(patch, stride)));
}

// What painters need of a drawing target.
#pragma once

#include "graphics/graphics.h"
#include "kernel/runtime/convert.h"

// Painters draw through a clone, so that the caller's target keeps its colour.
inline kgr_GraphicsPtr kge_pen(const kgr_Graphics& target) {
  return kgr_GraphicsPtr().assign(target.clone());
}

// Where a coordinate is drawn: on the nearest pixel, halves up.
inline int32_t kge_pixel(double coordinate, int32_t offset) {
  return int32_t(uint32_t(krt_toInt32(std::floor(coordinate + 0.5))) + uint32_t(offset));
}

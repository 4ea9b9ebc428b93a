// Lets a patch feature judge the upright window around a face. The window takes the face's centre
// and size, but not its roll.
#pragma once

#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "kernel/basic/object_arr.h"

class qgc_RectGenderFeature : public kbs_ObjectImpl<qgc_RectGenderFeature, kbs_Object> {
 public:
  kbs_ObjectArr featureArr;  // only the first counts: a qpf_Feature
  // Lengths and positions are pixels of the window.
  int32_t patchWidth = 28;
  int32_t patchHeight = 28;
  float scaleStep = 1.18921f;
  int32_t borderWidth = 2;  // how far the window may leave the picture; the margin of a subimage
  int32_t borderHeight = 2;
  kgp_SpatialGraph refGraph;
  bool useSubimage = false;  // cuts the face out and equalises it first

  // Between -1 and 1. It is 0 for a face smaller than the window, and for one that leaves no room
  // for the window in the picture. A subimage may reach beyond the picture, but the answer is 0
  // when it would have more than nine times its area, plus a megapixel.
  float evaluate(const kim_ByteImage& image, const kgp_SpatialGraph& graph) const;

  void fields(kbs_FieldIo& io);

 private:
  // A window is its upper left corner and its scale.
  kts_Float3DVec windowOf(const kgp_SpatialGraph& graph) const;
  kts_IntRect surroundings(const kts_Float3DVec& window) const;
  float judge(const kim_ByteImage& image, const kts_Float3DVec& window) const;
};

// Makes a feature vector of a face's pixels: it warps the face onto reference landmarks in a small
// patch and maps the patch's pixel vector.
#pragma once

#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "kernel/basic/object_ref.h"
#include "tensor/float_vec.h"

class qfs_ImageProjector : public kbs_ObjectImpl<qfs_ImageProjector, kbs_Object> {
 public:
  int32_t width = 64;  // of the patch
  int32_t height = 64;
  kgp_SpatialGraph graph;          // the landmarks in the patch
  kbs_ObjectRef vectorMap;         // may be empty
  bool normalizeLandmarks = true;  // bends the face; otherwise it is only moved, turned and scaled

  void project(const kim_ByteImage& image, const kgp_SpatialGraph& landmarks,
               kts_FloatVec& out) const;

  void fields(kbs_FieldIo& io);
};

// The pixels row by row, less their mean and scaled to length 1. A flat picture gives zeros.
void qfs_pixelVector(kts_FloatVec& out, const kim_ByteImage& image);

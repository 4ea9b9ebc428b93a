// Lets a patch feature judge a mosaic of Gabor magnitudes. The mosaic has one square block for each
// kernel, levels downwards and orientations to the right; a block shows the kernel's magnitudes on
// a grid over the face.
#pragma once

#include "facerec/gender/face_jets.h"
#include "kernel/basic/object_arr.h"
#include "kernel/basic/scratch.h"

class qgc_GaborGenderFeature : public kbs_ObjectImpl<qgc_GaborGenderFeature, kbs_Object> {
 public:
  kbs_ObjectArr featureArr;   // only the first counts: a qpf_Feature
  int32_t patchWidth = 32;    // 1 to 128 times the levels
  int32_t patchHeight = 32;   // at least the width; rows below the mosaic are black
  kgp_SpatialGraph refGraph;  // in pixels of the patch
  int32_t levels = 8;
  int32_t orientations = 8;  // as many as levels

  // Call it after changing a field. Fatal when the sizes make no mosaic.
  void init();
  float evaluate(const kim_ByteImage& image, const kgp_SpatialGraph& graph);  // between -1 and 1

  void fields(kbs_FieldIo& io);

 private:
  void requireMosaic() const;
  kgp_SpatialGraph frame() const;
  void fillMosaic(const kbs_FloatArr& magnitudes);

  struct Work {
    int32_t blockSide = 0;  // 0 before `init`
    kge_Cluster2D grid;
    qgc_FaceJets jets;
    kim_ByteImage mosaic;
  };
  kbs_Scratch<Work> work_;
};

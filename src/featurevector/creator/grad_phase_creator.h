// How the Gabor phases change around the landmarks of a face, beyond what the kernels' own waves
// predict. Each level of the bank is sampled on a ring whose radius follows its wavelength.
//
// The vector holds angles in radians: node by node, level by level, ring point by ring point, and
// for each of those all directions.
#pragma once

#include "featurevector/creator/jet_creator.h"
#include "gabor/jet_array.h"
#include "gabor/on_demand_jet_image.h"
#include "kernel/basic/scratch.h"

class qfr_GradPhaseFeatureVectorCreator
    : public kbs_ObjectImpl<qfr_GradPhaseFeatureVectorCreator, qfr_JetCreator> {
 public:
  float radius = 0;           // of the ring, in wavelengths
  int32_t displacements = 0;  // the number of its points
  bool triangles = false;     // compare each point with the one before it too, not only the centre

  // The confidence is always 1. The bank must be parametric.
  float create(const kim_Image& image, const kgp_SpatialGraph& graph, kts_FloatVec& out) override;
  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    qfr_NormalisedFace face;
    krt_TmplArr<kgc_APhSpcCueImg> jetImages;  // one for each level, since each keeps its kernels
    kge_Cluster2D points;                     // the node, then its ring
    kgc_APhHomCueArr jets;                    // at these points
  };

  void describeLevel(int32_t level, int32_t blockSize, kts_FloatVec& out);
  void placeRing(const kgp_SpatialNode& node, float ringRadius);
  float* writeDifferences(int32_t from, int32_t to, bool mirrored, float* out) const;

  kbs_Scratch<Work> work_;
};

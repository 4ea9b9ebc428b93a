// A trained polynomial of the second degree in the Gabor magnitudes of a face.
#pragma once

#include "facerec/gender/face_jets.h"
#include "kernel/basic/scratch.h"

class qgc_LogLossGaborFeature : public kbs_ObjectImpl<qgc_LogLossGaborFeature, kbs_Object> {
 public:
  int32_t featureDimension = 0;    // the number of magnitudes: locations x levels x orientations
  kts_Int2DVecArr featureIndices;  // the two magnitudes of each term; y is -1 in a linear one
  kbs_FloatArr featureWeights;     // one for each term
  kge_Cluster2D gaborLocations;    // in pixels of the work image, as the graph
  kgp_SpatialGraph refGraph;
  // The bank of kernels (kgc_GaborParam).
  int32_t levels = 8;
  int32_t orientations = 8;
  float maximum = 1.4f;
  float factor = 0.8333f;
  float sigma = 4.63f;
  float precision = 6;
  int32_t workSize = 128;
  float scoreAdjustFactor = 0.1f;

  // Call it after changing a field. Fatal when sizes or indices don't fit together.
  void prepare();
  float evaluate(const kim_ByteImage& image, const kgp_SpatialGraph& graph);  // not bounded

  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    bool prepared = false;
    qgc_FaceJets jets;
  };
  kbs_Scratch<Work> work_;
};

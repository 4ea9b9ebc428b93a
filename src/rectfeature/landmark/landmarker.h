// Refines the landmarks that a finder has left in the record. It searches for each landmark of its
// model near the expected place, and warps the model's graph onto the best finds. It replaces the
// confidence and approves every face that it is given.
#pragma once

#include "image/byte_image.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/scratch.h"
#include "pipeline/module.h"
#include "rectfeature/landmark/local_feature_set.h"

class kpi_RFLandmarker : public kbs_ObjectImpl<kpi_RFLandmarker, kpi_Module> {
 public:
  static constexpr int32_t noWorkImage = -1;

  kbs_ObjectRef featureRef;    // a krf_LocalFeatureSet
  kbs_ObjectRef pcaMapRef;     // optional, the shape model that corrects the result
  int32_t dimPcaSubSpace = 6;  // how many of its deformations may be used
  // Optional graphs in the model's frame. They are warped onto the result and take its place: the
  // first as the record's landmarks, the second as the application's.
  kbs_ObjectRef outGraphRef;
  kbs_ObjectRef frontGraphRef;
  // The face is first sampled upright into a square of this side, with this distance between the
  // nodes 0 and 1. Without a work image the picture is searched as it is.
  int32_t workWidth = noWorkImage;
  float workEyeDistance = -1;
  bool softConfidence = false;

  // Returns the confidence: the share of the landmarks that were found; with `softConfidence` their
  // scores count too. Fatal for an empty model.
  float locate(const krf_LocalFeatureSet& model, const kim_IntImage& integral,
               const kgp_SpatialGraph& start, kgp_SpatialGraph& result) const;
  // `out` gets the nodes of the shape model. Both may be the same graph.
  void correctShape(const kgp_SpatialGraph& in, kgp_SpatialGraph& out) const;
  // Scales the graph about its centre to that distance of the nodes 0 and 1, which it must have.
  static void normaliseRefGraph(kgp_SpatialGraph& graph, float eyeDistance);

  void resolveRefs() override;
  void clear() override;  // releases the four references
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  struct Work {
    kim_ByteImage image;
    kim_IntImage integral;
  };

  kts_Float2DAlt mapToWorkImage(const krf_LocalFeatureSet& model,
                                const kgp_SpatialGraph& landmarks) const;
  float confidenceOf(const kbs_FloatArr& scores) const;

  kbs_Scratch<Work> work_;
};

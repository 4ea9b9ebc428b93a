// Pose estimators tell the head's rotation from its landmarks.
#pragma once

#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "kernel/basic/object_ref.h"

class qde_PoseEstimator : public kbs_ObjectImpl<qde_PoseEstimator, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other pose estimator

  // The first is fatal by default. The others ignore the picture unless an estimator overrides
  // them; the last passes a grey picture on to the second.
  virtual void estimate(const kgp_SpatialGraph& graph, kts_Float3DMat& rotation);
  virtual void estimate(const kim_ByteImage& image, const kgp_SpatialGraph& graph,
                        kts_Float3DMat& rotation);
  virtual void estimate(const kim_Image& image, const kgp_SpatialGraph& graph,
                        kts_Float3DMat& rotation);
};

// Fits the landmarks of a frontal face, which have depth, to those in the picture.
class qde_LinearPoseEstimator : public kbs_ObjectImpl<qde_LinearPoseEstimator, qde_PoseEstimator> {
 public:
  kbs_ObjectRef refGraph;  // a kgp_SpatialGraph

  using qde_PoseEstimator::estimate;
  void estimate(const kgp_SpatialGraph& graph, kts_Float3DMat& rotation) override;

  void fields(kbs_FieldIo& io);
};

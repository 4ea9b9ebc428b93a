// Refines the landmarks that a finder has left in the record, and derives the pose and the
// application's graph from them. It replaces the confidence and approves every face that it gets.
#pragma once

#include "pipeline/module.h"

class kgp_SpatialGraph;

class qfr_QdeLandmarker : public kbs_ObjectImpl<qfr_QdeLandmarker, kpi_Module> {
 public:
  kbs_ObjectRef detector;       // a qde_LocalDetector
  kbs_ObjectRef poseEstimator;  // optional, a qde_PoseEstimator
  // Optional: the kgp_SpatialGraph that the application gets, warped onto the landmarks.
  kbs_ObjectRef frontGraph;
  bool depthFrontGraph = false;  // turns that graph to the face's pose before it is warped
  float confExp = 1;             // The detector's confidence is raised to this power.
  bool allowColor = false;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  void estimatePose(const kim_Image& image, kgp_SpatialGraph& landmarks);
  void writeFrontGraph(const kgp_SpatialGraph& landmarks);
};

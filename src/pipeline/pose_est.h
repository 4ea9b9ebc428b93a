// Estimates the pose of the head from its landmarks and makes it the graph's principal matrix. For
// the application it replaces the pose that a finder wrote.
//
// Each triangle of landmarks proposes two poses, which are judged by how well they explain the
// other landmarks. When none qualifies, a linear map is fitted to all landmarks.
#pragma once

#include "kernel/basic/object_fref.h"
#include "pipeline/module.h"
#include "pipeline/pipeline_enums.h"
#include "tensor/int_points.h"

class kpi_PoseEst : public kbs_ObjectImpl<kpi_PoseEst, kpi_Module> {
 public:
  kpi_ObjectId inGraphId = kpi_MAIN_SPATIAL_GRAPH;
  kpi_ObjectId outGraphId = kpi_MAIN_SPATIAL_GRAPH;  // the input's id, or that of the main graph
  kbs_Flags selectGroupMask = 0xFFFFFFFF;            // the landmarks that propose and judge
  kbs_Flags evaluationGroupMask = 0xFFFFFFFF;        // those of them that judge
  kpi_PoseEstMode poseEstimationMode = kpi_LINEAR_RANSAC;
  kbs_ObjectFRef referenceGraph;  // a kgp_SpatialGraph with depth; nodes are matched by their ids
  kts_Int3DVecArr triangleArr;    // node indices of the reference graph
  // In pixels. When positive, all poses within it are averaged; otherwise the best one is taken.
  float maximalAverageNodeDeviation = 0;

  void resolveRefs() override;
  void clear() override;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
};

// What a kpi_MotionCor remembers of a sequence: how each landmark has been moving.
#pragma once

#include "graph/spatial_graph.h"
#include "tensor/float3d_arrs.h"

class kpi_MotionCorState : public kbs_ObjectImpl<kpi_MotionCorState, kbs_Object> {
 public:
  int32_t seqCount = 0;              // frames since the sequence began; counting stops at 3
  double time = 0;                   // of this frame, in seconds; 0 without time stamps
  double timeQ = 0;                  // of the previous frame
  double timeR = 0;                  // of the one before
  kgp_SpatialGraph inSpatialGraph;   // as it was when this frame came in
  kts_Float3DVecArr momentumArr;     // by node index
  kts_Float3DVecArr startPositions;  // of inSpatialGraph; no part of the stream form

  void restart();

  // The two halves of a frame. A graph with another number of nodes begins a new sequence.
  void predict(kgp_SpatialGraph& graph, kbs_Flags movedNodes, bool scaleByTime);
  void measure(const kgp_SpatialGraph& graph, float damping, bool collectiveMotion);

  void clear() override;  // the graph and the arrays
  void fields(kbs_FieldIo& io);

 private:
  void takeStartPositions();
};

#include "pipeline/motion_cor_state.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kpi_MotionCorState, kbs_Object);

namespace {

kts_Float3DVec meanOf(const kts_Float3DVecArr& vectors) {
  kts_Float3DVec sum;
  for (const kts_Float3DVec& vector : vectors) sum += vector;
  return sum *= 1 / float(vectors.size());
}

// Replaces the momenta by the affine function of the positions that comes closest to them. They
// stay as they are when the positions lie on one line.
void fitAffineMotion(const kts_Float3DVecArr& positions, kts_Float3DVecArr& momenta) {
  if (momenta.size() == 0) return;
  const kts_Float3DVec meanMomentum = meanOf(momenta);
  const kts_Float3DVec centre = meanOf(positions);
  float xx = 0, xy = 0, yy = 0;
  kts_Float2DVec withX, withY;  // the sums of the momenta times either coordinate
  for (int32_t i = 0; i < momenta.size(); ++i) {
    const kts_Float3DVec offset = positions[i] - centre;
    const kts_Float3DVec momentum = momenta[i] - meanMomentum;
    xx += offset.x * offset.x;
    xy += offset.x * offset.y;
    yy += offset.y * offset.y;
    withX += {offset.x * momentum.x, offset.x * momentum.y};
    withY += {offset.y * momentum.x, offset.y * momentum.y};
  }
  const float det = xx * yy - xy * xy;
  if (!(std::fabs(det) >= 1e-20f) || std::isinf(det)) return;

  const float inverse = 1 / det;
  const kts_Float2DMat linear(
      (yy * withX.x - xy * withY.x) * inverse, (xx * withY.x - xy * withX.x) * inverse,
      (yy * withX.y - xy * withY.y) * inverse, (xx * withY.y - xy * withX.y) * inverse);
  for (int32_t i = 0; i < momenta.size(); ++i)
    momenta[i] = meanMomentum + kts_Float3DVec(linear.map(kts_Float2DVec(positions[i] - centre)));
}

}  // namespace

void kpi_MotionCorState::restart() {
  seqCount = 0;
  time = timeQ = timeR = 0;
}

void kpi_MotionCorState::predict(kgp_SpatialGraph& graph, kbs_Flags movedNodes, bool scaleByTime) {
  inSpatialGraph = graph;
  if (seqCount < 2) return;
  if (graph.nodeCount() != momentumArr.size()) {
    seqCount = 0;
    return;
  }
  const bool timed = scaleByTime && time > timeQ && timeQ > timeR;
  const float scale = timed ? float((time - timeQ) / (timeQ - timeR)) : 1;
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    kts_Float3DVec step = momentumArr[i];
    if (graph.node(i).isIn(movedNodes)) graph.node(i).position += step *= scale;
  }
}

void kpi_MotionCorState::measure(const kgp_SpatialGraph& graph, float damping,
                                 bool collectiveMotion) {
  momentumArr.setSize(graph.nodeCount());
  startPositions.setSize(graph.nodeCount());
  if (inSpatialGraph.nodeCount() != graph.nodeCount()) seqCount = 0;
  if (seqCount > 0) {
    takeStartPositions();
    for (int32_t i = 0; i < graph.nodeCount(); ++i) {
      momentumArr[i] = graph.node(i).position - startPositions[i];
      momentumArr[i] *= damping;
    }
    if (collectiveMotion) fitAffineMotion(startPositions, momentumArr);
  }
  timeR = timeQ;
  timeQ = time;
  if (seqCount < 3) ++seqCount;
}

void kpi_MotionCorState::takeStartPositions() {
  startPositions.setSize(inSpatialGraph.nodeCount());
  for (int32_t i = 0; i < startPositions.size(); ++i)
    startPositions[i] = inSpatialGraph.node(i).position;
}

void kpi_MotionCorState::clear() {
  inSpatialGraph.clear();
  momentumArr.clear();
  startPositions.clear();
}

void kpi_MotionCorState::fields(kbs_FieldIo& io) {
  io.version(100);
  io("seq count =        ", seqCount);
  io("time =             ", time);
  io("time Q =           ", timeQ);
  io("time R =           ", timeR);
  io("in spatial graph = ", inSpatialGraph);
  io("momentum arr =     ", momentumArr);
  if (io.reading()) takeStartPositions();
}

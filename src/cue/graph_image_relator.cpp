/*
 * Scores a graph against an image by pairing the cue of node i with the image's cue at position i.
 * The functions that take both as arguments do the work; those for the held graph and image fetch
 * the two and call them. In each pairing the node's cue is the left side, which matters because a
 * similarity need not be symmetric.
 */
#include "cue/graph_image_relator.h"

#include "cue/cue_collection.h"
#include "cue/integrator.h"
#include "geometry/cluster3d.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kvc_GraphImageRelator, kvc_Relator);

bool kvc_GraphImageRelator::acceptsFirst(const kbs_ClassId& cueClass) const {
  return cueClass.isKindOf(kvc_CueGraph::descriptor());
}

bool kvc_GraphImageRelator::acceptsSecond(const kbs_ClassId& cueClass) const {
  return cueClass.isKindOf(kvc_CueImage::descriptor());
}

float kvc_GraphImageRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  const auto& graph = kbs_as<kvc_CueGraph>(a);
  // Without given positions, the nodes are looked up where the graph's own cluster puts them.
  return relateGraph(graph, kge_Cluster2D(graph.cluster()), kbs_as<kvc_CueImage>(b));
}

float kvc_GraphImageRelator::relateGraph(const kvc_CueGraph& graph, const kge_Cluster2D& positions,
                                         const kvc_CueImage& image) const {
  // The buffer is a member, so this const function still changes the relator: threads that score
  // at the same time need a relator each.
  image.similaritiesTo(graph.cues(), positions, nodeSims_);
  const kvc_Integrator* integrator = graph.integrator();
  return integrator ? integrator->integrate(nodeSims_) : nodeSims_.mean();
}

float kvc_GraphImageRelator::dispRelateGraph(const kvc_CueGraph& graph,
                                             const kge_Cluster2D& positions,
                                             const kvc_CueImage& image, kts_Float2DVecArr& disp,
                                             kbs_FloatArr& sims) const {
  const kvc_CueCollection& cues = graph.cues();
  const int32_t count = positions.size();
  krt_require(cues.size() >= count);
  disp.setSize(count);
  // Clears what an earlier call left, so an entry that dispSimilarity does not write stays zero.
  disp.fill({});
  sims.setSize(count);
  float sum = 0;
  for (int32_t i = 0; i < count; ++i) {
    // The reference is good only until the next cueAt, so it is used up within this round.
    const kvc_Cue& there = image.cueAt(positions[i].x, positions[i].y);
    sims[i] = cues.element(i).dispSimilarity(there, disp[i]);
    sum += sims[i];
  }
  // Similarities 0.9, 0.6 and 0.6 give 0.7. No positions give 0 instead of a division by zero. The
  // graph's integrator is not asked, so this can differ from relateGraph.
  return count == 0 ? 0 : sum / float(count);
}

const kvc_CueGraph& kvc_GraphImageRelator::graph() const {
  krt_require(bool(graph_));
  return *graph_;
}

const kvc_CueImage& kvc_GraphImageRelator::image() const {
  krt_require(bool(image_));
  return *image_;
}

const kvc_Cue& kvc_GraphImageRelator::nodeCue(int32_t i) const {
  const kvc_CueCollection& cues = graph().cues();
  krt_require(i >= 0 && i < cues.size());
  return cues.element(i);
}

float kvc_GraphImageRelator::relatePoints(const kge_Cluster2D& positions) {
  return relateGraph(graph(), positions, image());
}

float kvc_GraphImageRelator::dispRelatePoints(const kge_Cluster2D& positions,
                                              kts_Float2DVecArr& disp, kbs_FloatArr& sims) {
  return dispRelateGraph(graph(), positions, image(), disp, sims);
}

float kvc_GraphImageRelator::dispRelateHeld(kts_Float2DVecArr& disp, kbs_FloatArr& sims) {
  return dispRelatePoints(kge_Cluster2D(graph().cluster()), disp, sims);
}

float kvc_GraphImageRelator::nodeSimilarity(int32_t i, const kts_Float2DVec& p) const {
  return nodeCue(i).similarity(image().cueAt(p.x, p.y));
}

float kvc_GraphImageRelator::nodeDispSimilarity(int32_t i, const kts_Float2DVec& p,
                                                kts_Float2DVec& disp) const {
  return nodeCue(i).dispSimilarity(image().cueAt(p.x, p.y), disp);
}

// Only the version is saved. After loading, the graph and the image have to be set again.
void kvc_GraphImageRelator::fields(kbs_FieldIo& io) { io.version(100); }

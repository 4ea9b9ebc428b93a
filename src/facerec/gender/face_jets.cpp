/*
 * Brings a face into a standard position and reads its Gabor magnitudes there; each step fills a
 * member that the next one reads, so one object can serve only one face at a time.
 */
#include "facerec/gender/face_jets.h"

#include "gabor/jet_magnitudes.h"
#include "graph/graph_pair.h"

const kbs_FloatArr& qgc_FaceJets::magnitudes(const kim_ByteImage& image,
                                             const kgp_SpatialGraph& graph,
                                             const kgp_SpatialGraph& frame, int32_t side,
                                             const kge_Cluster2D& points) {
  workImage_.sampleAffine(image, kgp_alt2D(graph, frame, kts_RIGID), side, side);
  jetImage_.setImage(workImage_, bank);
  jetImage_.cues(points, jets_);
  kgc_magnitudes(jets_, magnitudes_);
  return magnitudes_;
}

#include "cue/bits/bit_img_relator.h"

#include "cue/bits/bit_img_cue.h"
#include "cue/bits/patch_mask.h"
#include "graph/graph_pair.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfh_BitImgRelator, kvc_Relator);
KBS_CLASS(qfh_BitImgRigid32Relator, kvc_Relator);

float qfh_BitImgRelator::relate(const kvc_Cue& aCue, const kvc_Cue& bCue) const {
  const auto& a = kbs_as<qfh_BitImgCue>(aCue);
  const auto& b = kbs_as<qfh_BitImgCue>(bCue);
  krt_require((patchWidth == 32 || patchWidth == 16) && cols >= 1);
  const kge_Cluster2D centers = blockCenters(a);
  krt_require(centers.size() % cols == 0);

  kts_Int2DVecArr& displacements = work_->groups.displacements;
  displacements.setSize(centers.size());
  for (int32_t i = 0; i < centers.size(); ++i) {
    const kts_Int2DVec corner = blockCorner(a, centers[i]);
    displacements[i] = findBlock(a, corner, b) - corner;
  }
  return work_->groups.score(cols, maxDev);
}

kge_Cluster2D qfh_BitImgRelator::blockCenters(const qfh_BitImgCue& cue) const {
  kgp_SpatialGraph& graph = work_->graph;
  graph.copy(refGraph.as<kgp_Graph>());
  kgp_initRbfMap2D(graph, cue.refGraph.as<kgp_SpatialGraph>(), work_->warp, kts_RIGID_MIRROR,
                   kge_RBF_THIN_PLATE_SPLINE);
  return graph.transform2D(work_->warp, kgp_ALL_NODES).cluster2D(qfh_patchMask(patchBit));
}

// A block near the border moves inwards until its whole search window fits.
kts_Int2DVec qfh_BitImgRelator::blockCorner(const qfh_BitImgCue& cue,
                                            const kts_Float2DVec& center) const {
  const int64_t margin = ((int64_t(searchWidth) + patchWidth) >> 1) + 1;
  const auto inside = [&](float position, int32_t extent) {
    return int32_t(std::max(std::min<int64_t>(krt_toInt32(position), extent - margin), margin));
  };
  return {inside(center.x, cue.width) - patchWidth / 2,
          inside(center.y, cue.image.height()) - patchWidth / 2};
}

// Where a's block lies in b; (0, 0) when b has no place to try.
kts_Int2DVec qfh_BitImgRelator::findBlock(const qfh_BitImgCue& a, const kts_Int2DVec& corner,
                                          const qfh_BitImgCue& b) const {
  const kts_Int2DVec start = corner - kts_Int2DVec(searchWidth >> 1, searchWidth >> 1);
  uint32_t block[32];
  kts_Int2DVec found;
  if (patchWidth == 32) {
    a.extractBlock32(corner.x, corner.y, block);
    b.searchBlock32(start.x, start.y, searchWidth, searchWidth, block, &found.x, &found.y);
  } else {
    a.extractBlock16(corner.x, corner.y, block);
    b.searchBlock16(start.x, start.y, searchWidth, searchWidth, block, &found.x, &found.y);
  }
  return found;
}

void qfh_BitImgRelator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("patch width =  ", patchWidth);
  io("search width = ", searchWidth);
  io("max dev =      ", maxDev);
  io("ref graph =    ", refGraph);
  io("patch bit =    ", patchBit);
  io("cols =         ", cols);
}

float qfh_BitImgRigid32Relator::relate(const kvc_Cue& aCue, const kvc_Cue& bCue) const {
  const auto& a = kbs_as<qfh_BitImgCue>(aCue);
  const auto& b = kbs_as<qfh_BitImgCue>(bCue);
  const float forward = oneWay(a, b);
  return symmetric ? (forward + oneWay(b, a)) * 0.5f : forward;
}

float qfh_BitImgRigid32Relator::oneWay(const qfh_BitImgCue& a, const qfh_BitImgCue& b) const {
  constexpr int32_t side = 32;
  krt_require(a.image.size() == b.image.size());
  krt_require(xb >= 1 && cols >= 1 && int64_t(xb) + cols + 1 <= a.image.width());
  krt_require(yb >= 1 && rows >= 1 && (int64_t(yb) + rows + 1) * side <= a.image.height());
  // Only the word counts of the two images have to agree; b is read with the row length of a.
  const qfh_BitRows searched = {b.rows().words, a.image.width(), a.image.height()};

  groups_->displacements.setSize(rows * cols);
  for (int32_t i = 0; i < rows * cols; ++i) {
    const kts_Int2DVec corner((xb + i % cols) * side, (yb + i / cols) * side);
    uint32_t block[side];
    a.extractBlock32(corner.x, corner.y, block);
    const qfh_SearchWindow window = {corner.x - side, corner.y - side, 2 * side + 1, 2 * side + 1};
    const qfh_BlockMatch match = qfh_searchBlock<side>(searched, window, block, qfh_LEFTMOST_WINS);
    groups_->displacements[i] = match.place - corner;
  }
  return groups_->score(cols, maxDev);
}

void qfh_BitImgRigid32Relator::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("xb =    ", xb);
  io("yb =    ", yb);
  io("cols = ", cols);
  io("rows = ", rows);
  io("max dev = ", maxDev);
  if (version >= 101) io("symmetric = ", symmetric);
}

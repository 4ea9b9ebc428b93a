#include "stagedfeature/landmark/patch_image_trafo.h"

#include <algorithm>
#include <cmath>

#include "detector/pose_geometry.h"
#include "detector/rotation.h"
#include "graph/graph_pair.h"
#include "image/face_side.h"
#include "image/preprocess/hist_equalization.h"
#include "image/preprocess/warp.h"
#include "image/uv_byte_image.h"
#include "kernel/basic/int_assoc.h"
#include "kernel/runtime/object_class.h"
#include "stagedfeature/feature/node_pairing.h"

KBS_CLASS(qlf_PatchImageTrafo, qde_ImageTrafo);

namespace {

constexpr float samplingDistance = 3;
constexpr bool bilinear = true;
// A radial warp picks single samples, so a larger face is first averaged down to this scale.
constexpr int32_t largestRadialScale = 2;

kge_RBFMap2D radialWarp(const kgp_SpatialGraph& from, const kgp_SpatialGraph& to) {
  return kgp_rbfMap2D(from, to, kts_RIGID_MIRROR, kge_RBF_LINEAR);
}

// Takes the graph along into the new picture. The principal matrix takes over the turn of the map's
// linear part, not its scale.
void moveGraph(kgp_SpatialGraph& graph, const kts_VectorMap2D& map, const kts_Float2DMat& linear) {
  const double scale = linear.det() >= 0 ? std::sqrt(double(linear.det())) : 0;
  const float inverse = scale > 0 ? float(1 / scale) : 1;
  const kts_Float3DMat turn(inverse * linear.xx, inverse * linear.xy, 0,  //
                            inverse * linear.yx, inverse * linear.yy, 0,  //
                            0, 0, 1);
  graph.principalMat = turn * graph.principalMat;
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    kts_Float3DVec& position = graph.node(i).position;
    const kts_Float2DVec moved = map.map(kts_Float2DVec(position));
    position = {moved.x, moved.y, inverse * position.z};
  }
}

// The tilt and the pan of a rotation with that scale.
kts_Float3DMat depthRotation(kts_Float3DMat rotation, float scale) {
  if (scale > 0) {
    const kts_Float3DMat& m = rotation;
    rotation = {m.m00 / scale, m.m01 / scale, m.m02 / scale,  //
                m.m10 / scale, m.m11 / scale, m.m12 / scale,  //
                m.m20 / scale, m.m21 / scale, m.m22 / scale};
  }
  const kts_Float3DVec angles = qde_anglesFromRotation(rotation, qde_PAN_FIRST);
  return qde_rotationFromAngles({angles.x, angles.y, 0}, qde_PAN_FIRST);
}

}  // namespace

// Where the face goes in the patch.
struct qlf_PatchImageTrafo::Layout {
  int32_t width = 0;
  int32_t height = 0;
  kgp_SpatialGraph reference;  // around the origin, in pixels of the patch
  kts_Float2DVec centre;
  kts_Float3DMat depthTurn = kts_Float3DMat::diagonal(1);
  float faceScale = 0;  // pixels of the picture for one of the patch

  // The map from the picture to a patch that is `zoom` times as large.
  kts_Float2DAlt alignment(const kgp_SpatialGraph& face, float zoom) const {
    kgp_SpatialGraph placed = reference;
    placed.transformAroundCenter(depthTurn, {}, placed, kgp_ALL_NODES);
    placed.scaleAroundCenter(zoom, {}, placed, kgp_ALL_NODES);
    placed.translate2D({zoom * centre.x, zoom * centre.y}, kgp_ALL_NODES);
    return kgp_alt2D(face, placed, kts_RIGID_MIRROR);
  }
};

qlf_PatchImageTrafo::qlf_PatchImageTrafo(const kgp_SpatialGraph& refGraphA, bool fullWarpA,
                                         int32_t widthA, int32_t heightA,
                                         const qde_RefDistance& refDistanceA,
                                         const kts_Float2DVec& offsetA)
    : refGraph(refGraphA),
      fullWarp(fullWarpA),
      width(widthA),
      height(heightA),
      refDistance(refDistanceA),
      offset(offsetA) {}

bool qlf_PatchImageTrafo::canTransform(const kbs_ClassId& sourceClass,
                                       const kbs_ClassId& targetClass) const {
  return sourceClass.isKindOf(kim_ByteImage::descriptor()) &&
         targetClass.isKindOf(kim_ByteImage::descriptor());
}

bool qlf_PatchImageTrafo::canPlace(const kgp_SpatialGraph& graph) const {
  const kgp_SpatialGraph reference = centredReference();
  return kgp_commonNodeCount(reference, graph) >= 2 &&
         (!depthFit || qde_rotationBetweenGraphs(reference, graph).mat.det() != 0);
}

void qlf_PatchImageTrafo::exchangeIds(kgp_SpatialGraph& graph) const {
  const auto& pairs = nodeIdMap.as<kbs_IntArr>();
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    const int32_t index = pairs.indexOf(graph.node(i).id);
    if (index == pairs.size()) continue;
    krt_require((index ^ 1) < pairs.size());
    graph.node(i).id = pairs[index ^ 1];
  }
}

void qlf_PatchImageTrafo::exchangeSides(kgp_SpatialGraph& graph) const {
  kgp_SpatialGraph exchanged = graph;
  exchangeIds(exchanged);
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    const int32_t partner = graph.indexOfId(exchanged.node(i).id);
    if (partner < 0)
      graph.node(i).id = exchanged.node(i).id;
    else if (partner > i)
      std::swap(graph.node(i).position, graph.node(partner).position);
  }
}

// No node moves: with left and right exchanged, the best alignment is one that mirrors. With two
// nodes it would be a half turn. The depth fit takes the face for one seen from behind, so affine
// patches aren't mirrored either; this stays, because models were trained on them.
kgp_SpatialGraph qlf_PatchImageTrafo::facingPositivePan(const kgp_SpatialGraph& graph) const {
  kgp_SpatialGraph face = graph;
  if (!(qde_anglesFromRotation(graph.principalMat, qde_PAN_FIRST).y < 0)) return face;
  if (kgp_commonNodeCount(refGraph.as<kgp_SpatialGraph>(), graph) < 3) return face;
  exchangeIds(face);
  const kts_Float3DVec angles = qde_anglesFromRotation(graph.principalMat, qde_TILT_FIRST);
  face.principalMat = qde_rotationFromAngles({angles.x, -angles.y, angles.z}, qde_TILT_FIRST);
  return face;
}

kgp_SpatialGraph qlf_PatchImageTrafo::centredReference() const {
  kgp_SpatialGraph reference = refGraph.as<kgp_SpatialGraph>();
  reference.translateAll(kts_Float3DVec() - reference.center(kgp_ALL_NODES));
  const float distance = refDistance.compute(reference);
  krt_require(distance > 0);
  reference.scaleAroundCenter(refDistance.value / distance, {}, reference, kgp_ALL_NODES);
  return reference;
}

qlf_PatchImageTrafo::Layout qlf_PatchImageTrafo::layOut(const kgp_SpatialGraph& face,
                                                        const kim_Image& target) const {
  Layout layout;
  layout.width = kim_faceSide(width == -1 ? target.width() : width);
  layout.height = kim_faceSide(height == -1 ? target.height() : height);
  layout.reference = centredReference();
  layout.centre = kts_Float2DVec(0.5f * float(layout.width), 0.5f * float(layout.height)) + offset;
  if (depthFit) {
    const kts_Float3DMat fit = qde_requirePose(layout.reference, face).mat;
    layout.faceScale = float(kts_Float3DVec(fit.m00, fit.m01, fit.m02).norm());
    layout.depthTurn = depthRotation(fit, layout.faceScale);
  } else {
    const float area = kgp_alt2D(layout.reference, face, kts_RIGID_MIRROR).mat.det();
    layout.faceScale = std::sqrt(std::max(0.0f, area));
  }
  return layout;
}

void qlf_PatchImageTrafo::transform(const kim_Image& source, const kgp_SpatialGraph& graph,
                                    kim_Image& target, kgp_SpatialGraph* targetGraph) {
  kgp_SpatialGraph face = enforcePositivePan ? facingPositivePan(graph) : graph;
  const Layout layout = layOut(face, target);
  if (fullWarp)
    warpFully(kbs_as<kim_ByteImage>(source), layout, kbs_as<kim_ByteImage>(target), face,
              targetGraph != nullptr);
  else
    warpAffinely(source, layout, target, face);
  if (targetGraph) *targetGraph = face;
  if (histEqualization) kim_HistEqualization().equalize(target, target);
}

void qlf_PatchImageTrafo::warpAffinely(const kim_Image& source, const Layout& layout,
                                       kim_Image& target, kgp_SpatialGraph& face) {
  const kts_Float2DAlt toPatch = layout.alignment(face, 1);
  if (canTransform(source.classId(), target.classId()))
    kim_warp(kbs_as<kim_ByteImage>(target), kbs_as<kim_ByteImage>(source), toPatch, layout.width,
             layout.height, work_->warpBuffer, samplingDistance, bilinear);
  else
    kim_warpUV(kbs_as<kim_UVByteImage>(target), kbs_as<kim_UVByteImage>(source), toPatch,
               layout.width, layout.height, work_->warpBuffer, samplingDistance, bilinear);
  moveGraph(face, toPatch, toPatch.mat);
}

void qlf_PatchImageTrafo::warpFully(const kim_ByteImage& source, const Layout& layout,
                                    kim_ByteImage& target, kgp_SpatialGraph& face, bool moveFace) {
  const kim_ByteImage* picture = &source;
  if (layout.faceScale > largestRadialScale) {
    const kts_Float2DAlt shrink = layout.alignment(face, largestRadialScale);
    kim_warp(work_->shrunk, source, shrink, largestRadialScale * layout.width,
             largestRadialScale * layout.height, work_->warpBuffer, samplingDistance, bilinear);
    moveGraph(face, shrink, shrink.mat);
    picture = &work_->shrunk;
  }
  kgp_SpatialGraph placed = layout.reference;
  placed.translate2D(layout.centre, kgp_ALL_NODES);
  target.sampleMap(*picture, radialWarp(placed, face), layout.width, layout.height);
  if (!moveFace) return;
  const kge_RBFMap2D toPatch = radialWarp(face, placed);
  moveGraph(face, toPatch, toPatch.alt().mat);
}

void qlf_PatchImageTrafo::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(103);
  io("ref graph =            ", refGraph);
  if (io.isText() || version >= 103) {
    io.optional("node id map =          ", nodeIdMap);
    io.optional("enforce positive pan = ", enforcePositivePan);
  }
  if (io.isText() || version >= 102) io.optional("depth fit =            ", depthFit);
  io("full warp =            ", fullWarp);
  io.optional("width =                ", width);
  io.optional("height =               ", height);
  if (version == 100) {
    refDistance = qde_RefDistance();
    io("ref distance =         ", refDistance.value);
  } else {
    io("ref distance =         ", refDistance);
  }
  io("offset =               ", offset);
  io.optional("hist equalization =    ", histEqualization);

  const auto* nodeNames = kbs_maybe<kbs_IntAssoc>(nodeIdMap.object.get());
  if (io.reading() && nodeNames) nodeIdMap = kbs_ObjectRef(qlf_pairLeftRightNodes(*nodeNames));
}

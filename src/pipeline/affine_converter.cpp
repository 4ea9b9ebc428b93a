/*
 * Fits an affine map from one record item onto a reference, extends it by optional maps and moves
 * the listed items through the result. inProcess() starts from the identity, lets fit() replace it
 * when both source and reference exist, adds the outer maps with chain(), stores the whole and
 * hands it to transformItems(). Even without a fit, the outer maps are applied and the items are
 * moved. srcObjIds and dstObjIds are parallel lists, paired by index.
 */
#include "pipeline/affine_converter.h"

#include <algorithm>

#include "geometry/cluster2d.h"
#include "graph/graph_pair.h"
#include "image/face_side.h"
#include "image/image.h"
#include "image/image_info.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/record_image.h"

KBS_CLASS(kpi_AltCnv, kpi_Module);

namespace {

// The map that applies `first`, then `second`.
kts_Float3DAlt chain(const kts_Float3DAlt& first, const kts_Float3DAlt& second) {
  // Follows from S(Fp + f) + s = SFp + (Sf + s). If the first map adds 1 and the second doubles
  // and adds 3, the offset is 2 * 1 + 3 = 5, and 5 becomes 2 * 5 + 5 = 15, as it does step by
  // step.
  return {second.mat.map(first.vec) + second.vec, second.mat * first.mat};
}

// kgp_alt2D gets no node mask, so both graphs are cut down to the group before they are paired.
kgp_SpatialGraph selectedPart(const kgp_SpatialGraph& graph, kbs_Flags mask) {
  kgp_SpatialGraph part;
  part.subGraph(graph, graph.indexArr(mask), kgp_NODE_INDEX, nullptr);
  return part;
}

}  // namespace

// Points are fitted onto points. Where either side has only an extent, rectangles are fitted.
kts_Float2DAlt kpi_AltCnv::fit(const kbs_Object& source, const kbs_Object& destination) const {
  const auto* toRect = kbs_maybe<kts_FloatRect>(&destination);
  const auto* toGraph = kbs_maybe<kgp_SpatialGraph>(&destination);
  const auto* toCluster = kbs_maybe<kge_Cluster2D>(&destination);
  // The destination must be one of three classes, so once the rectangle and the cluster are ruled
  // out further down, toGraph can't be null.
  krt_require(toRect || toGraph || toCluster);
  const auto fitRect = [&](const kts_FloatRect& rect) {
    return rect.altTo(toRect    ? *toRect
                      : toGraph ? toGraph->boundingBox(groupBf)
                                : toCluster->boundingBox(),
                      altType);
  };
  if (const auto* info = kbs_maybe<kim_ImageInfo>(&source)) return fitRect(info->boundingBox);
  if (const auto* image = kbs_maybe<kim_Image>(&source))
    return fitRect({0, 0, float(image->width()), float(image->height())});
  if (const auto* cluster = kbs_maybe<kge_Cluster2D>(&source)) {
    if (toRect) return fitRect(cluster->boundingBox());
    return cluster->alt(toGraph ? toGraph->cluster2D(groupBf) : *toCluster, altType);
  }
  const auto& graph = kbs_as<kgp_SpatialGraph>(source);
  if (toRect) return fitRect(graph.boundingBox(groupBf));
  if (toCluster) return graph.cluster2D(groupBf).alt(*toCluster, altType);
  return kgp_alt2D(selectedPart(graph, groupBf), selectedPart(*toGraph, groupBf), altType);
}

void kpi_AltCnv::inProcess() {
  kts_Float3DAlt map;
  map.initIdentity();
  const kbs_Object* source = record_.findObject(srcRefObjId);
  if (const kbs_Object* destination = source ? dstRefObjRef.get() : nullptr) {
    const bool cutsOutFace = !kbs_maybe<kim_Image>(source);
    // The side limit applies only when a map is fitted from something other than a picture.
    if (cutsOutFace) krt_require(std::max(width, height) <= kim_MAX_FACE_SIDE);
    map = fit(*source, *destination);
  }
  // The order matters: the pre map works in source coordinates and the post map on the fitted
  // result.
  if (preAltRef) map = chain(kts_Float3DAlt(*preAltRef.object), map);
  if (postAltRef) map = chain(map, kts_Float3DAlt(*postAltRef.object));
  // This is written on each run, so without a fit or outer maps the record receives the identity.
  if (effAltId != kpi_UNUSED) record_.make<kts_Float3DAlt>(effAltId) = map;
  transformItems(map);
}

void kpi_AltCnv::transformItems(const kts_Float3DAlt& map) {
  const kts_Float2DAlt planeMap = map.float2DAlt();
  krt_TmplPtr<kim_ImageInfo> lastInfo;
  krt_TmplPtr<kgp_SpatialGraph> lastGraph;
  for (int32_t i = 0; i < srcObjIds.size(); ++i) {
    // Holding the source keeps it alive if getOrCreate() puts a new object in its slot. The same
    // pointer is passed on, so that this extra reference isn't mistaken for a foreign owner.
    const krt_TmplPtr<kbs_Object> source = record_.findObject(srcObjIds[i]);
    if (!source) continue;
    kbs_Object* target = record_.getOrCreate(dstObjIds[i], source->classId(), source.get());
    if (auto* image = kbs_maybe<kim_Image>(target)) {
      image->sampleAffine(kbs_as<kim_Image>(*source), planeMap, width, height);
      kpi_dropOldColours(record_, *image);
      continue;
    }
    // Copying first and then mapping in place leaves a separate source unchanged. With equal ids
    // the source itself is moved.
    if (target != source.get()) target->copy(*source);
    if (auto* graph = kbs_maybe<kgp_SpatialGraph>(target)) {
      graph->transform(map, *graph, kgp_ALL_NODES);
      lastGraph = graph;
    } else if (auto* cluster = kbs_maybe<kge_Cluster2D>(target)) {
      cluster->transform(planeMap);
    } else {
      lastInfo = &kbs_as<kim_ImageInfo>(*target);
      lastInfo->boundingBox.map(planeMap);
      lastInfo->boundingPolygon.map(planeMap);
    }
  }
  // Done after the loop, so the order of the list doesn't matter. The box and polygon of the moved
  // graph replace the mapped ones, but only for the last info and the last graph.
  if (lastInfo && lastGraph) {
    lastInfo->boundingBox = lastGraph->boundingBox(kgp_ALL_NODES);
    lastInfo->boundingPolygon = lastGraph->boundingPolygon();
  }
}

void kpi_AltCnv::resolveRefs() {
  dstRefObjRef.link.makeInline();
  if (preAltRef) preAltRef.object->resolveRefs();
  if (postAltRef) postAltRef.object->resolveRefs();
}

// The node group, map type, effAltId and picture size are not reset here.
void kpi_AltCnv::clear() {
  kpi_Module::clear();
  dstRefObjRef.clear();
  preAltRef.clear();
  postAltRef.clear();
  srcObjIds.clear();
  dstObjIds.clear();
}

void kpi_AltCnv::fields(kbs_FieldIo& io) {
  io.valueVersion(100);
  io("src ref obj id =     ", srcRefObjId, kpi_objectIdNames);
  io("dst ref obj ref =    ", dstRefObjRef);
  io("group bf =           ", groupBf);
  io("alt type =           ", altType, kts_altTypeNames);
  io("pre alt ref =        ", preAltRef);
  io("post alt ref =       ", postAltRef);
  io("eff alt id =         ", effAltId, kpi_objectIdNames);
  listFields(io);
  // transformItems() indexes both lists by the source position, so a shorter destination list
  // would be read past its end. Surplus destinations are ignored.
  krt_require(dstObjIds.size() >= srcObjIds.size());
  io("width =           ", width);
  io("height =          ", height);
  endComment(io);
}

// Text: "kpi_MAIN_BYTE_IMAGE to kpi_TEMP_IMAGE", one a line, up to "end_of_list".
void kpi_AltCnv::listFields(kbs_FieldIo& io) {
  // The binary form holds one whole list after the other, whereas the text form interleaves them
  // in pairs.
  if (!io.isText()) {
    io.value(srcObjIds);
    io.value(dstObjIds);
    return;
  }
  io.label("transform following objects:");
  io.lineEnd();
  if (io.reading()) {
    srcObjIds.clear();
    dstObjIds.clear();
    while (!io.in().acceptKeyword("end_of_list")) {
      int32_t source, destination;
      kpi_readObjectId(io.in(), source);
      io.in().expectKeyword("to");
      kpi_readObjectId(io.in(), destination);
      srcObjIds.append(source);
      dstObjIds.append(destination);
    }
    return;
  }
  for (int32_t i = 0; i < srcObjIds.size(); ++i) {
    kpi_writeObjectId(io.out(), srcObjIds[i]);
    io.text(" to ");
    kpi_writeObjectId(io.out(), dstObjIds[i]);
    io.lineEnd();
  }
  io.text("end_of_list\n");
}

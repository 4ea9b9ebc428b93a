#include "pipeline/spc_grp_cnv.h"

#include "kernel/runtime/object_class.h"
#include "pipeline/graph_outline.h"
#include "pipeline/no_face.h"

KBS_CLASS(kpi_SpcGrpCnv, kpi_Module);

void kpi_SpcGrpCnv::inProcess() {
  if (kpi_hasNoFace(record_, inSpatialGraphId)) return;
  // The input is held, since the output may take its place.
  const krt_TmplPtr<kgp_SpatialGraph> graph = &record_.item<kgp_SpatialGraph>(inSpatialGraphId);
  krt_require(outSpatialGraphId != kpi_UNUSED);
  const auto& reference = inputReferenceGraph.as<kgp_SpatialGraph>();
  if (graph->nodeCount() < reference.nodeCount()) return record_.setApproved(false);

  const kts_Float3DMat pose = graph->principalMat;
  auto& out = record_.make<kgp_SpatialGraph>(outSpatialGraphId);
  out.warp(outputGraph.as<kgp_SpatialGraph>(), reference, *graph, kgp_ALL_NODES);
  out.principalMat = pose;
  if (auto* info = record_.find<kim_ImageInfo>(outImageInfoId)) kpi_setOutline(*info, out);
}

void kpi_SpcGrpCnv::resolveRefs() {
  outputGraph.link.makeInline();
  inputReferenceGraph.link.makeInline();
}

void kpi_SpcGrpCnv::fields(kbs_FieldIo& io) {
  const int32_t version = io.valueVersion(201);
  io("in spatial graph id =   ", inSpatialGraphId, kpi_objectIdNames);
  io("out spatial graph id =  ", outSpatialGraphId, kpi_objectIdNames);
  io("out image info id =     ", outImageInfoId, kpi_objectIdNames);
  if (version > 200) {
    io("input reference graph = ", inputReferenceGraph);
    io("output graph =          ", outputGraph);
  } else {
    io.label("input reference graph");
    kbs_readFileLink(io.in(), inputReferenceGraph.link);
    io.label("output graph");
    kbs_readFileLink(io.in(), outputGraph.link);
  }
  endComment(io);
}

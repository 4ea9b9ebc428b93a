#include "pipeline/motion_cor.h"

#include "kernel/runtime/object_class.h"
#include "pipeline/graph_outline.h"
#include "pipeline/no_face.h"
#include "pipeline/pipeline_enums.h"

KBS_CLASS(kpi_MotionCor, kpi_Module);

// Returns the information that came in.
const kim_ImageInfo& kpi_MotionCor::passOnImageInfo() {
  const auto& info = record_.item<kim_ImageInfo>(inImageInfoId);
  if (outImageInfoId != inImageInfoId && outImageInfoId != kpi_UNUSED)
    record_.make<kim_ImageInfo>(outImageInfoId) = info;
  return info;
}

void kpi_MotionCor::inProcess() {
  if (kpi_hasNoFace(record_, inGraphId)) return;
  const kim_ImageInfo& info = passOnImageInfo();
  krt_require(outGraphId == inGraphId);
  if (useTimeStamps) state_->time = info.acquisitionTime.seconds;
  state_->predict(record_.item<kgp_SpatialGraph>(inGraphId), selectGroupMask, useTimeStamps);

  auto& module = processModule.as<kpi_Module>();
  module.in(record_);
  record_ = module.out();

  passOnImageInfo();
  const auto& graph = record_.item<kgp_SpatialGraph>(inGraphId);
  state_->measure(graph, factor, estimateCollectiveMotion);
  if (outImageInfoId != kpi_UNUSED)
    kpi_setOutline(record_.item<kim_ImageInfo>(outImageInfoId), graph);
}

void kpi_MotionCor::clear() {
  processModule.clear();
  state_->clear();
  reset();
}

void kpi_MotionCor::fields(kbs_FieldIo& io) {
  io.label("kpi_MotionCor version =  ");
  const int32_t version = io.inlineVersion(203);
  io.lineEnd();
  io("in image info id =       ", inImageInfoId, kpi_objectIdNames);
  io("out image info id =      ", outImageInfoId, kpi_objectIdNames);
  io("in graph id =            ", inGraphId, kpi_objectIdNames);
  io("out graph id =           ", outGraphId, kpi_objectIdNames);
  io("select group mask =      ", selectGroupMask);
  if (kpi_MomentumMode dropped = kpi_STD_MOMENTUM; version < 203)
    io("motion correction mode =", dropped, kpi_momentumModeNames);
  io("factor =                 ", factor);
  io("use time stamps = ", useTimeStamps);
  if (version > 200)
    io("estimate collective motion = ", estimateCollectiveMotion);
  else
    estimateCollectiveMotion = false;
  if (version > 201) {
    io("process module =         ", processModule);
  } else if (io.isText()) {
    io.exactLabel("process module ");
    io.value(processModule);
  } else {
    kbs_readFileLink(io.in(), processModule.link);
  }
  endComment(io);
}

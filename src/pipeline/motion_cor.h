// Helps another module, mostly a landmarker, to follow a moving face: before that one runs, the
// landmarks are moved on as they moved in the previous frame. Predictions begin with the third
// frame of a sequence.
#pragma once

#include "kernel/basic/object_fref.h"
#include "kernel/basic/own_state.h"
#include "pipeline/motion_cor_state.h"
#include "pipeline/run_module.h"

class kpi_MotionCor : public kbs_ObjectImpl<kpi_MotionCor, kpi_Module> {
 public:
  kpi_ObjectId inImageInfoId = kpi_MAIN_IMAGE_INFO;
  kpi_ObjectId outImageInfoId = kpi_MAIN_IMAGE_INFO;  // gets the face's outline, unless kpi_UNUSED
  kpi_ObjectId inGraphId = kpi_MAIN_SPATIAL_GRAPH;
  kpi_ObjectId outGraphId = kpi_MAIN_SPATIAL_GRAPH;  // must be the same
  float factor = 0.9f;                               // how much of the last motion is expected
  kbs_Flags selectGroupMask = 0xFFFFFFFF;            // the nodes that are moved
  bool useTimeStamps = false;                        // allows for uneven intervals between frames
  bool estimateCollectiveMotion = false;             // all nodes follow one affine motion
  kbs_ObjectFRef processModule;

  const kpi_MotionCorState& state() const { return *state_; }

  void reset() override { state_->restart(); }
  void forgetFaces() override { kpi_forgetFaces(processModule.link.object.get()); }
  void resolveRefs() override { processModule.link.makeInline(); }
  void clear() override;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  const kim_ImageInfo& passOnImageInfo();

  kbs_OwnState<kpi_MotionCorState> state_;
};

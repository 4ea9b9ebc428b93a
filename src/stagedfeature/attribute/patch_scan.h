// What the staged-feature classifiers share. The face is warped into a patch with a border; a
// feature judges it at every offset within that border, which evens out errors of the landmarks.
#pragma once

#include "graph/spatial_graph.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"
#include "stagedfeature/feature/window_judge.h"

class qlf_PatchScan {
 public:
  qlf_PatchSize patchSize;
  int32_t border = 0;        // on every side, in pixels of the patch
  kbs_ObjectRef patchTrafo;  // a qde_ImageTrafo
  // A rejected window's vote is multiplied by this for each stage that it missed.
  float stageBase = 0;

 protected:
  bool canCutPatch(const kgp_SpatialGraph& graph) const;
  // Takes a grey picture, or the luminance of a colour picture.
  void cutPatch(const kim_Image& image, const kgp_SpatialGraph& graph) const;
  // The mean confidence of a feature on that patch, less that of its opponent if it has one. Fatal
  // when the transform has left too little room for the windows.
  float meanConfidence(const qlf_Feature& feature, const qlf_Feature* opponent = nullptr) const;

 private:
  void requireRoomFor(const qlf_Feature& feature) const;

  kbs_Scratch<qlf_WindowJudge> windows_;
};

// Finds one structure of a face, such as the mouth, with one staged feature, and puts a reference
// graph on it. All windows at all scales of a standard patch vote for their centre and their scale.
// Where nothing scores, or the start graph doesn't tell where the face lies, that graph comes back
// with confidence 0. One object serves one call at a time.
#pragma once

#include "detector/local_detector.h"
#include "image/scale_pyramid.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"
#include "stagedfeature/feature/window_judge.h"

class qlf_SingleLocalDetector : public kbs_ObjectImpl<qlf_SingleLocalDetector, qde_LocalDetector> {
 public:
  kbs_ObjectRef imageTrafo;  // a qde_ImageTrafo with a patch size of its own
  kbs_ObjectRef feature;     // a qlf_Feature
  float stageBase = 0;       // a window loses this factor for each stage that it missed
  float minScale = 0;        // of the window, in pixels of the patch
  float maxScale = 0;        // not scanned itself
  float scaleStep = 0;
  int32_t stride = 0;
  // The eight neighbours of a window that missed at most so many stages are judged as well.
  int32_t denseStageDrop = -1;
  kbs_ObjectRef refGraph;     // a kgp_SpatialGraph in the coordinates of the feature's window
  kbs_ObjectRef confMap;      // optional: a kts_ScalarOperator for the mean weight of a window
  kbs_ObjectRef graphMerger;  // optional: a kgp_GraphMerger for the start and the placed graph

  void fields(kbs_FieldIo& io);

 protected:
  float locateInImage(const kim_Image& image, const kgp_SpatialGraph& start,
                      kgp_SpatialGraph& result) override;

 private:
  struct Votes;
  struct Work {
    kim_ScalePyramid pyramid;
    qlf_WindowJudge windows;
  };

  Votes scanScales(const qlf_Feature& classifier);
  Votes scanWindows(const qlf_Feature& classifier, float scale);
  kgp_SpatialGraph placedGraph(const qlf_Feature& classifier, const Votes& votes) const;
  void carryBack(kgp_SpatialGraph& placed, kgp_SpatialGraph& inPatch,
                 const kgp_SpatialGraph& start) const;

  kbs_Scratch<Work> work_;
};

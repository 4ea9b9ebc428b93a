// Finds landmarks near their expected places, each with a staged feature of its own, and bends the
// whole reference graph towards them. One object serves one call at a time.
#pragma once

#include "detector/local_detector.h"
#include "detector/node_search.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"
#include "kernel/basic/string_list.h"
#include "stagedfeature/feature/window_judge.h"
#include "stagedfeature/landmark/grid_verdicts.h"

class qlf_LocalDetector : public kbs_ObjectImpl<qlf_LocalDetector, qde_LocalDetector> {
 public:
  // Lengths are in the units of the reference graph, which are the pixels of the search image.
  qlf_PatchSize patchSize;  // the window; no feature may be larger
  int32_t scanWidth = 0;    // how far the windows of a node are spread
  int32_t scanHeight = 0;
  int32_t stride = 1;
  float denseConfThr = 0;  // the windows around one with a higher score are judged as well
  bool interpolatedWarping = true;
  float warpScaleThreshold = 2;  // the sampling distance of the warp into the search image
  kbs_ObjectRef refGraph;        // a kgp_SpatialGraph
  kge_Cluster2D scanNodePositions;
  kbs_ObjectRef featureArr;  // a collection with a qlf_Feature for each scan node
  // A rejected window's vote is multiplied by this for each stage that it missed.
  float stageBase = 0.5f;
  float outlierDistance = -1;  // when positive: a node farther from the others' fit is undetected
  kbs_StringList scanNodeNames;
  bool resetUndetectedPositions = false;  // otherwise the weaker undetected nodes are left out
  bool keepInputNodes = false;            // passes on those that the reference graph lacks
  kbs_ObjectRef specs;                    // a qlf_Specs; without it those of the first feature
  kbs_ObjectRef shapeMap;                 // optional: a kgp_SpatialMap that corrects the result

  kts_Float2DVec refPose() const override;
  // Of each scan node in the last `locate`: the summed weights of its windows.
  kbs_FloatArr nodeConfidences() const { return work_->confidences; }

  void fields(kbs_FieldIo& io);

 protected:
  // Landmarks that give no usable search image, such as NaN, are handed back with confidence 0.
  float locateInGrey(const kim_ByteImage& image, const kgp_SpatialGraph& start,
                     kgp_SpatialGraph& result) override;

 private:
  struct Votes;
  struct Work {
    krt_TmplArr<qlf_RectLanes> cascades;  // of each node, laid out at the first search
    qde_NodeSearch search;
    qlf_WindowJudge windows;
    qlf_GridVerdicts grid;
    kbs_FloatArr confidences;
  };

  void prepareCascades();
  void searchNode(int32_t node);
  Votes collectVotes(int32_t node, qlf_WindowRange columns, qlf_WindowRange rows);
  void keepConfidentNodes();
  float confidence() const;
  void writeResult(kgp_SpatialGraph& graph, const kgp_SpatialGraph& start,
                   kgp_SpatialGraph& result) const;

  void writeScanNodes(kbs_FieldIo& io);
  void readScanNodes(kbs_FieldIo& io);
  void readScanData(kbs_FieldIo& io);
  void readScanNode(kbs_FieldIo& io);

  kbs_Scratch<Work> work_;
};

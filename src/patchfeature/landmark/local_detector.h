// Refines the landmarks of a face. Each node has a patch feature of its own, which is tried on the
// windows around the place where the node is expected.
#pragma once

#include <vector>

#include "detector/local_detector.h"
#include "detector/node_search.h"
#include "kernel/basic/object_arr.h"
#include "kernel/basic/scratch.h"
#include "kernel/basic/string_list.h"
#include "patchfeature/landmark/local_scanner.h"

class qpf_LocalDetector : public kbs_ObjectImpl<qpf_LocalDetector, qde_LocalDetector> {
 public:
  qpf_LocalDetector() = default;
  explicit qpf_LocalDetector(const kbs_Object& other) { copy(other); }

  int32_t patchWidth = 0;
  int32_t patchHeight = 0;
  int32_t scanWidth = 0;  // how many positions are tried for a node in each direction
  int32_t scanHeight = 0;
  bool interpolatedWarping = true;
  float warpScaleThreshold = 2;  // the sampling distance of kim_warp
  kbs_ObjectRef refGraph;        // the frame of the nodes, and the nodes of the result

  // One entry for each node. The first label "-" marks a node that is dropped.
  kge_Cluster2D nodes;
  kbs_StringList labels1;
  kbs_StringList labels2;
  kbs_StringList labels3;
  kbs_ObjectRef featureArr;  // a collection of qpf_Feature

  float outlierDistance = -1;     // in pixels of the reference frame; no test unless above 0
  kbs_ObjectRef shapeMap;         // an optional kgp_SpatialMap that corrects the result
  bool weightedPosition = false;  // the mean of the positive windows in place of the best one
  // Nodes that are not found stay where they were expected, instead of following the others.
  bool resetUndetectedPositions = false;
  bool keepInputNodes = false;   // adds the start graph's nodes that the reference graph lacks
  bool compactFeatures = false;  // needs a min contrast of at least 1
  float minContrast = 0;         // the standard deviation that a window must exceed
  kts_Float3DVec refAngles;      // tilt, pan and roll of the result, in degrees

  kts_Float2DVec refPose() const override { return {refAngles.x, refAngles.y}; }
  // Of each node in the last search: negative when it was not found.
  kbs_FloatArr confidences() const { return work_->search.scores; }

  // Also takes a collection of detectors, which are merged.
  kbs_Object& copy(const kbs_Object& other) override;
  // Appends the other's nodes. Fatal unless both scan and warp alike.
  void merge(const qpf_LocalDetector& other);
  void dropMarkedNodes();
  void prepareFeatures();  // The first search calls it if nobody has.

  void fields(kbs_FieldIo& io);

 protected:
  float locateInGrey(const kim_ByteImage& image, const kgp_SpatialGraph& start,
                     kgp_SpatialGraph& result) override;

 private:
  struct Work {
    bool featuresPrepared = false;
    kbs_ObjectArr features;  // shared with featureArr
    qde_NodeSearch search;
    qpf_LocalScanner scanner;
  };

  void mergeAll(const kbs_ObjectCollection& detectors);
  void merge(const std::vector<const qpf_LocalDetector*>& others);
  void fitLabelsToNodes();

  void modelFields(kbs_FieldIo& io, int32_t version);
  void optionFields(kbs_FieldIo& io, bool withContrast);
  void nodeLines(kbs_FieldIo& io);
  void nodeLine(kbs_FieldIo& io, int32_t node);
  void readPcaMap(kbs_FieldIo& io);
  void readListForm(kbs_FieldIo& io);

  kts_Float2DVec reach() const;
  void scanNodes(const kim_ByteImage& workImage);
  void scanNode(int32_t node);

  kbs_Scratch<Work> work_;
};

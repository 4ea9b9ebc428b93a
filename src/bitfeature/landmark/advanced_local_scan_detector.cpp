/*
 * Reads and writes the detector's fields and, after reading, takes the nodes named "-" out of all
 * lists that run parallel to the nodes. The version number decides which optional fields the
 * stream has; a field it lacks keeps its present value. The node list has two forms, one with a
 * count and one ended by a keyword. Dropping nodes and searching both see the features through
 * qbf_featureLevels, whether they are nested by level or flat.
 */
#include "bitfeature/landmark/advanced_local_scan_detector.h"

#include "bitfeature/model_lists.h"
#include "detector/best_half.h"
#include "kernel/basic/object_arr.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qbf_AdvancedLocalScanDetector, qbf_ScanNodeDetector);

namespace {

// The result is nested by level even when the input was one flat collection; qbf_featureLevels
// reads both forms alike.
kbs_ObjectRef selectFeatures(const kbs_ObjectRef& featureArr, const kbs_IntArr& keptNodes) {
  kbs_ObjectArr levels;
  for (const kbs_ObjectCollection* level : qbf_featureLevels(featureArr)) {
    kbs_ObjectArr features;
    for (const int32_t node : keptNodes) {
      krt_require(node < level->size());
      features.appendEmpty().setClone(level->elementAs<qbf_Feature>(level->idAt(node)));
    }
    levels.appendEmpty().setClone(features);
  }
  return kbs_ObjectRef(levels);
}

kbs_StringList selectTexts(const kbs_StringList& texts, const kbs_IntArr& keptNodes) {
  kbs_StringList selected;
  for (const int32_t node : keptNodes) selected.append(texts[node]);
  return selected;
}

}  // namespace

// The first element alone decides between the forms. If it is a collection, qbf_listParts is fatal
// for a later one that is not. The pointers lead into `featureArr` and must not outlive what it
// holds.
std::vector<const kbs_ObjectCollection*> qbf_featureLevels(const kbs_ObjectRef& featureArr) {
  const auto& collection = featureArr.as<kbs_ObjectCollection>();
  krt_require(collection.size() > 0);
  std::vector<const kbs_ObjectCollection*> levels = {&collection};
  if (kbs_maybe<kbs_ObjectCollection>(collection.element(collection.idAt(0))))
    qbf_listParts(collection, levels);
  return levels;
}

void qbf_AdvancedLocalScanDetector::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(105);
  io("patch width =          ", patchWidth);
  io("patch height =         ", patchHeight);
  io("scan width =           ", scanWidth);
  io("scan height =          ", scanHeight);
  io("scale exp =            ", scaleExp);
  if (version >= 103) {
    io("interpolated warping = ", interpolatedWarping);
    io("warp scale threshold = ", warpScaleThreshold);
  }
  graphAndFeatureFields(io);
  if (version >= 101) io("outlier distance =  ", outlierDistance);
  if (version >= 102) io("sequential filter = ", sequentialFilter);
  shapeModelFields(io);
  if (io.follows("nodes ="))
    nodeFields(io);
  else
    readUncountedNodes(io);
  if (version >= 105) io("weighted position =          ", weightedPosition);
  if (version >= 104) {
    io("reset undetected positions = ", resetUndetectedPositions);
    io("keep input nodes =           ", keepInputNodes);
  }
  if (io.writing()) return;
  krt_require(scaleExp >= 0 && scaleExp <= qbf_LocalScanner::maxScaleExp);
  dropUnusedNodes();
}

void qbf_AdvancedLocalScanDetector::readUncountedNodes(kbs_FieldIo& io) {
  io.label("scan nodes:");
  nodes.clear();
  nodeNames.clear();
  nodeTags.clear();
  // Each list grows by an empty entry first, because nodeLine reads into entries that exist.
  while (!io.in().acceptKeyword("end_of_nodes")) {
    nodes.append(kts_Float2DVec());
    nodeNames.append();
    nodeTags.append();
    nodeLine(io, nodes.size() - 1);
  }
}

void qbf_AdvancedLocalScanDetector::dropUnusedNodes() {
  kbs_IntArr kept;
  for (int32_t node = 0; node < nodes.size(); ++node)
    if (!(nodeNames[node] == kbs_String("-"))) kept.append(node);
  if (kept.size() == nodes.size()) return;
  // All lists are cut by the same old indices, so a node keeps its feature, name and tag. With the
  // names a, -, c the kept indices are 0 and 2, and node 2 becomes node 1.
  if (featureArr) featureArr = selectFeatures(featureArr, kept);
  nodes = qde_selectPoints(nodes, kept);
  nodeNames = selectTexts(nodeNames, kept);
  nodeTags = selectTexts(nodeTags, kept);
}

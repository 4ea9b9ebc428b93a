// The stream form of qpf_LocalDetector. Text has one line for each node; binary stores the
// positions and the three lists of labels apart.
#include "graph/linear_shape_model.h"
#include "kernel/basic/field_io.h"
#include "kernel/basic/object_list.h"
#include "patchfeature/landmark/eigen_shape_map.h"
#include "patchfeature/landmark/local_detector.h"

void qpf_LocalDetector::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(103);
  // The list form is told by what comes next and has a reader of its own, which replaces all the
  // steps below.
  if (io.reading() && io.isText() && io.follows("kbs_ObjectList")) return readListForm(io);

  modelFields(io, version);
  optionFields(io, version >= 101);
  if (version >= 103) io("ref pose =                   ", refAngles);
  // Features prepared earlier belong to the model that was just overwritten. Dropping the marked
  // nodes also brings the label lists to the length of nodes, which binary data stores apart from
  // them.
  if (io.reading()) {
    work_->featuresPrepared = false;
    dropMarkedNodes();
  }
}

void qpf_LocalDetector::modelFields(kbs_FieldIo& io, int32_t version) {
  io("patch width =          ", patchWidth);
  io("patch height =         ", patchHeight);
  io("scan width =           ", scanWidth);
  io("scan height =          ", scanHeight);
  io("interpolated warping = ", interpolatedWarping);
  io("warp scale threshold = ", warpScaleThreshold);
  io("ref graph =         ", refGraph);
  // Binary has the positions here, ahead of the features; in text they come with the labels in
  // nodeLines.
  if (!io.isText()) io.value(nodes);
  io("feature arr =       ", featureArr);
  io("outlier distance =  ", outlierDistance);
  if (version >= 102)
    io("shape map =         ", shapeMap);
  else
    readPcaMap(io);
  // Binary stores labels2 before labels1, unlike the text lines. The order is part of the format.
  if (io.isText())
    nodeLines(io);
  else
    for (kbs_StringList* labels : {&labels2, &labels1, &labels3}) io.value(*labels);
}

void qpf_LocalDetector::optionFields(kbs_FieldIo& io, bool withContrast) {
  io("weighted position =          ", weightedPosition);
  io("reset undetected positions = ", resetUndetectedPositions);
  io("keep input nodes =           ", keepInputNodes);
  // Data below version 101 ends its options here, and the two contrast fields keep the values they
  // had.
  if (!withContrast) return;
  io("compact features =           ", compactFeatures);
  io("min contrast =               ", minContrast);
}

void qpf_LocalDetector::nodeLines(kbs_FieldIo& io) {
  // Two text forms: a count followed by that many lines, or lines up to end_of_nodes. Writing has
  // to take the first, as the second can only read.
  if (io.follows("nodes =")) {
    io.label("nodes = ");
    if (io.writing())
      io.out().writeI32(nodes.size());
    else
      nodes.setSize(io.in().readCount(sizeof(kts_Float2DVec)));
    io.lineEnd();
    // nodeLine indexes the label lists, so they must have their new length before it runs.
    fitLabelsToNodes();
    for (int32_t node = 0; node < nodes.size(); ++node) nodeLine(io, node);
    return;
  }
  io.label("scan nodes:");
  nodes.setSize(0);
  while (!io.in().acceptKeyword("end_of_nodes")) {
    nodes.append(kts_Float2DVec());
    // The lists grow along with nodes, one entry a line, for the same reason.
    fitLabelsToNodes();
    nodeLine(io, nodes.size() - 1);
  }
}

void qpf_LocalDetector::nodeLine(kbs_FieldIo& io, int32_t node) {
  for (kbs_StringList* labels : {&labels1, &labels2, &labels3}) {
    io.value((*labels)[node]);
    io.text(" ");
  }
  io.value(nodes[node]);
  io.lineEnd();
}

// Before version 1.02 the parts of the shape map stood in a set.
void qpf_LocalDetector::readPcaMap(kbs_FieldIo& io) {
  kbs_ObjectRef pcaMap;
  const auto map = krt_new<qpf_EigenShapeMap>();
  io("pca map =", pcaMap);
  // The dimension is in the stream even when the map is empty, so it is read before that is known.
  io("dim pca sub space =", map->subDim);
  // Clearing comes before the early return, so that an empty entry leaves no shape map from an
  // earlier model.
  shapeMap.clear();
  if (!pcaMap) return;
  const auto model = kgp_LinearShapeModel::of(*pcaMap.object);
  map->refGraph = model.graph;
  map->eigenMat = model.basis;
  map->avg = model.mean;
  shapeMap.object = map;
}

// An older text form: a list of detectors, then the options for all of them.
void qpf_LocalDetector::readListForm(kbs_FieldIo& io) {
  kbs_ObjectList detectors;
  io.value(detectors);
  mergeAll(detectors);
  // mergeAll copies the first detector with its own options, so the common ones have to be read
  // afterwards to prevail. It leaves the features unprepared, and a compactFeatures read here
  // still counts at the next search.
  optionFields(io, true);
  io("shape map =", shapeMap);
  io("ref pose =", refAngles);
}

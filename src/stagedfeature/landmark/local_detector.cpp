#include "stagedfeature/landmark/local_detector.h"

#include "kernel/basic/object_list.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qlf_LocalDetector, qde_LocalDetector);

namespace {

// In an old model a node may borrow the feature that another detector has for its name.
void borrowFeature(kbs_ObjectRef& feature, const kbs_String& name) {
  const auto* lender = kbs_maybe<qlf_LocalDetector>(feature.object.get());
  if (!lender) return;
  const int32_t node = lender->scanNodeNames.indexOf(name);
  krt_require(node < lender->scanNodeNames.size());
  feature = kbs_ObjectRef(qlf_featureAt(lender->featureArr, node));
}

}  // namespace

kts_Float2DVec qlf_LocalDetector::refPose() const {
  const qlf_Specs& pose = specs ? specs.as<qlf_Specs>() : qlf_featureAt(featureArr, 0).specs();
  return {pose.tilt, pose.pan};
}

void qlf_LocalDetector::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("patch size =           ", patchSize);
  io("scan width =           ", scanWidth);
  io("scan height =          ", scanHeight);
  if (version >= 101) {
    io("stride =               ", stride);
    io("dense conf thr =       ", denseConfThr);
  }
  io("interpolated warping = ", interpolatedWarping);
  io("warp scale threshold = ", warpScaleThreshold);
  io("ref graph =         ", refGraph);
  if (io.follows("scan nodes:")) {
    if (!io.isText())
      io.value(scanNodePositions);
    else
      io.writing() ? writeScanNodes(io) : readScanNodes(io);
    io("feature arr =       ", featureArr);
  } else if (io.follows("scan data:")) {
    readScanData(io);
  }
  io("stage base = ", stageBase);
  io("outlier distance =  ", outlierDistance);
  if (!io.isText()) io.value(scanNodeNames);
  io("reset undetected positions = ", resetUndetectedPositions);
  io("keep input nodes =           ", keepInputNodes);
  io("specs =     ", specs);
  io("shape map = ", shapeMap);
}

// The binary form stores the names apart, so there may be fewer of them than positions.
void qlf_LocalDetector::writeScanNodes(kbs_FieldIo& io) {
  io.text("scan nodes:\n");
  for (int32_t i = 0; i < scanNodePositions.size(); ++i) {
    kbs_String name = i < scanNodeNames.size() ? scanNodeNames[i] : kbs_String();
    io.value(name);
    io(" ", scanNodePositions[i]);
  }
  io.text("end_of_nodes\n");
}

void qlf_LocalDetector::readScanNode(kbs_FieldIo& io) {
  kts_Float2DVec position;
  io.value(scanNodeNames.append());
  io.value(position);
  scanNodePositions.append(position);
}

void qlf_LocalDetector::readScanNodes(kbs_FieldIo& io) {
  io.label("scan nodes:");
  scanNodeNames.clear();
  scanNodePositions.clear();
  while (!io.in().acceptKeyword("end_of_nodes")) readScanNode(io);
}

// The old form, in which each node is followed by its feature.
void qlf_LocalDetector::readScanData(kbs_FieldIo& io) {
  io.label("scan data:");
  scanNodeNames.clear();
  scanNodePositions.clear();
  featureArr = kbs_ObjectRef(kbs_ObjectList::descriptor());
  while (!io.in().acceptKeyword("end_of_data")) {
    readScanNode(io);
    kbs_ObjectRef& feature = featureArr.as<kbs_ObjectList>().appendEmpty();
    io.optional("feature =", feature);
    borrowFeature(feature, scanNodeNames[scanNodeNames.size() - 1]);
  }
}

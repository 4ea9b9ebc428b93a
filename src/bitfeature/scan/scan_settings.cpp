#include "bitfeature/scan/scan_settings.h"

#include <algorithm>

#include "bitfeature/feature/feature.h"
#include "detector/pose_geometry.h"
#include "kernel/basic/field_io.h"
#include "kernel/basic/object_collection.h"

const qbf_Feature* qbf_ScanSettings::firstFeature() const {
  const auto* chain = kbs_maybe<kbs_ObjectCollection>(feature.object.get());
  if (!chain) return kbs_maybe<qbf_Feature>(feature.object.get());
  return chain->size() > 0 ? &chain->elementAs<qbf_Feature>(chain->idAt(0)) : nullptr;
}

int32_t qbf_ScanSettings::windowWidth() const {
  if (patchWidth != -1) return patchWidth;
  const qbf_Feature* first = firstFeature();
  return first ? first->patchWidth() : 0;
}

int32_t qbf_ScanSettings::windowHeight() const {
  if (patchHeight != -1) return patchHeight;
  const qbf_Feature* first = firstFeature();
  return first ? first->patchHeight() : 0;
}

void qbf_ScanSettings::setRange(float minDistance, float maxDistance) {
  const float distance = qde_nodeDistance(refGraph.as<kgp_SpatialGraph>(), refId1, refId2);
  krt_require(distance > 0);
  maxScale = maxDistance / distance;
  minScale = std::max(1.0f, std::min(minDistance / distance, maxScale));
}

void qbf_ScanSettings::fields(kbs_FieldIo& io, FieldGroup last, const char* featureLabel) {
  io("patch width =   ", patchWidth);
  io("patch height =  ", patchHeight);
  io("min def scale = ", minDefScale);
  io("max def scale = ", maxDefScale);
  io("scale step =    ", scaleStep);
  io("overlap thr =   ", overlapThr);
  if (last >= borders) {
    io("border width =  ", borderWidth);
    io("border height = ", borderHeight);
  }
  io("bit param =     ", bitParam);
  io(featureLabel, feature);
  io("ref graph = ", refGraph);
  if (last >= refIds) {
    io("ref id 1 =  ", refId1);
    io("ref id 2 =  ", refId2);
  }
  if (last >= preScan) {
    io("pre scan stride = ", preScanStride);
    io("pre scan level =  ", preScanLevel);
  }
  if (last >= filter) io("pre filter = ", preFilter);
  if (io.reading()) minScale = maxScale = unset;
}

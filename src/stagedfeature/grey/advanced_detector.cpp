#include "stagedfeature/grey/advanced_detector.h"

#include "detector/local_detector.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qlf_AdvancedDetector, GreyDetector);

static bool differs(float a, float b) { return std::fabs(a - b) > 0.1; }

void qlf_AdvancedDetector::setRange(float newMinDistance, float newMaxDistance) {
  if (!differs(newMinDistance, minDistance) && !differs(newMaxDistance, maxDistance)) return;
  minDistance = newMinDistance;
  maxDistance = newMaxDistance;
  unprepare();
}

bool qlf_AdvancedDetector::setRollRange(float start, float width) {
  if (!differs(start, minRoll) && !differs(maxRoll - minRoll, width)) return true;
  minRoll = start;
  maxRoll = start + width;
  unprepare();
  return true;
}

bool qlf_AdvancedDetector::setSensitivity(float value) {
  const int32_t sensitivity = wholeSensitivity(value);
  if (std::exchange(externalSensitivity, sensitivity) != sensitivity) unprepare();
  return true;
}

bool qlf_AdvancedDetector::addObject(const kbs_Object& rect) {
  exclusions_.value.append(kbs_as<kts_IntRect>(rect));
  return true;
}

bool qlf_AdvancedDetector::clearObjects() {
  exclusions_.value.setSize(0);
  return true;
}

bool qlf_AdvancedDetector::graphOf(const qde_DetInfo& info, const kim_Image& image,
                                   kgp_SpatialGraph& graph, float* conf) {
  graphOf(info, graph);
  auto* refiner = localDetector.asOptional<qde_LocalDetector>();
  const float confidence = refiner ? refiner->locate(image, graph, graph) : info.act;
  if (conf) *conf = confidence;
  return true;
}

void qlf_AdvancedDetector::prepareChannels(qlf_ChannelArr& channels) const {
  channels.prepare(minRoll, std::max(0.0f, maxRoll - minRoll), patchWidth(), patchHeight());
  if (channels.channels().size() > 0)
    krt_require(channels.patchWidth() == patchWidth() && channels.patchHeight() == patchHeight());
}

GreyDetector::Preparation qlf_AdvancedDetector::prepare() {
  const float smallest = minDistance / refDistance(), largest = maxDistance / refDistance();
  const int32_t sensitivity = int32_t(std::clamp<int64_t>(
      int64_t(internalSensitivity) + externalSensitivity, 1 - INT32_MAX, INT32_MAX));
  prepareChannels(preChannels);
  prepareChannels(mainChannels);
  mainChannels.clipStages(std::max(sensitivity, 0));
  return {.channels = {&preChannels.channels(), &mainChannels.channels(), ScanChannels::byPose},
          .minScale = std::max(smallestScale, std::min(smallest, largest)),
          .maxScale = std::max(smallestScale, largest),
          .minHits = std::max(1 - sensitivity, 1)};
}

void qlf_AdvancedDetector::fields(kbs_FieldIo& io) {
  if (io.reading()) unprepare();
  const int32_t version = io.bareVersion(102);
  io("patch size =                  ", scanParam.patchSize);
  io("min distance =                ", minDistance);
  io("max distance =                ", maxDistance);
  io("min roll =                    ", minRoll);
  io("max roll =                    ", maxRoll);
  if (version >= 102) {
    io("internal sensitivity =        ", internalSensitivity);
    io("external sensitivity =        ", externalSensitivity);
  } else {
    io("sensitivity =                 ", externalSensitivity);
  }
  io("min variance =                ", scanParam.minVariance);
  io("scale step =                  ", scanParam.scaleStep);
  io("border width =                ", scanParam.borderWidth);
  io("border height =               ", scanParam.borderHeight);
  io("border softening =            ", scanParam.borderSoftening);
  io("use border in eff max scale = ", scanParam.useBorderInEffMaxScale);
  io("section height =              ", scanParam.sectionHeight);
  io("overlap thr =                 ", mergeParam.overlapThr);
  io("outlier roll dev =            ", mergeParam.outlierRollDev);
  io("outlier log scale dev =       ", mergeParam.outlierLogScaleDev);
  io("outlier center dev =          ", mergeParam.outlierCenterDev);
  io("roll refinement =             ", rollRefinement);
  io("ref graph =                   ", referenceGraph);
  io("ref id 1 =                    ", refId1);
  io("ref id 2 =                    ", refId2);
  io("pre channels =                ", preChannels);
  io("main channels =               ", mainChannels);
  io("pan map =                     ", panMap);
  io("tilt map =                    ", tiltMap);
  if (version >= 101) io("local detector =              ", localDetector);
}

/*
 * Supplies the shared grey scan with two channel arrays, derives landmarks from a detection, and
 * stores the model. prepare turns the current settings into scale limits and a hit count for the
 * scan. graphOf starts from the graph that the detection alone gives and passes it through the
 * local detector if there is one.
 */
#include "stagedfeature/grey/advanced_detector.h"

#include "detector/local_detector.h"
#include "image/segm_lc_byte_image.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qlf_AdvancedDetector, qlf_GreyChannelArrDetector);

bool qlf_AdvancedDetector::graphOf(const qde_DetInfo& info, const kim_Image& image,
                                   kgp_SpatialGraph& graph, float* conf) {
  // This has to come first, because the refiner below gets the graph for both of its graph
  // arguments.
  graphOf(info, graph);
  auto* refiner = localDetector.asOptional<qde_LocalDetector>();
  // A scan that saw no window reports one without a size, whose landmarks all lie in one point.
  const bool refine = refiner && info.uls.z > 0;
  // Without refinement the confidence is the activity of the detection itself.
  const float confidence = refine ? refiner->locate(kim_greyPlane(image), graph, graph) : info.act;
  if (conf) *conf = confidence;
  return true;
}

qlf_GreyDetector::Preparation qlf_AdvancedDetector::prepare() {
  const ScanLimits limits = applySettings(refDistance());
  return {.channels = {&preChannels.channels(), &mainChannels.channels(), qlf_ScanChannels::byPose},
          .minScale = limits.minScale,
          .maxScale = limits.maxScale,
          .minHits = limits.minHits};
}

void qlf_AdvancedDetector::fields(kbs_FieldIo& io) {
  // Reading replaces the values behind the last preparation, so the next picture has to prepare
  // anew.
  if (io.reading()) unprepare();
  const int32_t version = io.bareVersion(102);
  io("patch size =                  ", scanParam.patchSize);
  rangeFields(io);
  // Models before version 102 hold a single sensitivity. It goes to the external one, and the
  // internal one keeps the value it had.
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
  mergeFields(io);
  io("roll refinement =             ", rollRefinement);
  io("ref graph =                   ", referenceGraph);
  io("ref id 1 =                    ", refId1);
  io("ref id 2 =                    ", refId2);
  channelFields(io);
  // A model of version 100 ends before this field.
  if (version >= 101) io("local detector =              ", localDetector);
}

/*
 * Scans the picture for windows of a feature and hands them out one face at a time. inProcess
 * builds the integral image with its border, runs a plain or a mirrored scan and queues the hits,
 * strongest first. Each outProcess then takes the next hit and writes its landmarks, rectangle and
 * score into the record. What passes between them lives in work_, so outProcess needs a preceding
 * inProcess. The windows there count from the corner of the bordered image and are moved into the
 * picture when a face is written.
 */
#include "rectfeature/scan/object_finder.h"

#include <bit>

#include "detector/window_graph.h"
#include "kernel/basic/object_list.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/command_argument.h"
#include "rectfeature/scan/reference_graph.h"
#include "rectfeature/scan/scan.h"
#include "rectfeature/scan/slant_detector.h"

KBS_CLASS(kpi_RFObjectFinder, kpi_Module);

void kpi_RFObjectFinder::inProcess() {
  constexpr float overlapThreshold = 0.25f;
  Work& work = *work_;
  work.queue.takeSnapshot(record_);
  const auto& image = record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  const auto& feature = featureRef.as<krf_ScanFeature>();
  work.border = krf_borderOf(image, imageBorderFraction);
  krf_integralImageBordered(image, work.integral, work.border.x, work.border.y);

  // Only the mirrored scan fills this. Modes left from an earlier picture would otherwise be taken
  // by outProcess for those of a plain scan.
  work.mirrorModes.setSize(0);
  if (mirrorArr.size() == 0)
    krf_scan(work.integral, feature, scanParam, work.windows, work.scores, overlapThreshold,
             denseSearchIfNoDetection);
  else
    krf_scanMirrored(work.integral, feature, scanParam, mirrorArr, work.windows, work.scores,
                     work.mirrorModes, overlapThreshold, denseSearchIfNoDetection);
  work.queue.startStrongestFirst(work.scores);
}

void kpi_RFObjectFinder::outProcess() {
  // A feature without reference points gives not even a best window, and that is no success.
  if (work_->queue.isEmpty()) return record_.setApproved(false);
  // The queue gives an index, not a window; it is valid for windows, scores and, after a mirrored
  // scan, mirrorModes alike.
  const int32_t index = work_->queue.next();
  const int32_t mirrorMode = work_->mirrorModes.size() > 0 ? work_->mirrorModes[index] : 0;
  const kts_Float3DVec window = work_->border.inImage(work_->windows[index]);
  const auto& feature = featureRef.as<krf_ScanFeature>();

  int32_t width = feature.patchWidth();
  int32_t height = feature.patchHeight();
  // With the axes swapped, a patch of 24 by 32 covers an area of 32 by 24 in the picture.
  if (mirrorMode & krf_SWAP_XY) std::swap(width, height);
  work_->queue.writeFace(record_, landmarks(index, mirrorMode),
                         qde_windowRect(window, width, height), work_->scores[index]);
}

// The landmarks of the upright patch, turned about the middle of the window. When the patch was
// found as in a mirror, the face looks to the other side.
kgp_SpatialGraph kpi_RFObjectFinder::landmarks(int32_t index, int32_t mirrorMode) const {
  const auto& feature = featureRef.as<krf_ScanFeature>();
  const kts_Float3DVec& bordered = work_->windows[index];
  kts_Float3DVec window = work_->border.inImage(bordered);
  if (mirrorMode & krf_SWAP_XY) {  // The upright window has the same middle, but another corner.
    // For a patch of 20 by 30 at scale 2, a swapped window at (100, 100) is 60 wide and 40 high,
    // with its middle at (130, 120). The shift is 10, and the upright window of 40 by 60 at (110,
    // 90) has the same middle.
    const float shift = 0.5f * window.z * float(feature.patchHeight() - feature.patchWidth());
    window += {shift, -shift, 0};
  }
  constexpr uint32_t mirrorBits = krf_MIRROR_X | krf_MIRROR_Y | krf_SWAP_XY;
  // Each of the three bits is a reflection, and two reflections make a turn. Both mirror bits
  // together are a half turn, so only an odd number leaves the face mirrored.
  const bool mirrored = std::popcount(uint32_t(mirrorMode) & mirrorBits) % 2 == 1;
  kgp_SpatialGraph graph =
      mirrored ? krf_mirroredReferenceGraph(feature) : krf_referenceGraph(feature);
  qde_moveOntoWindow(graph, window);

  // The detector reads the integral image, so it gets the window with the border still included,
  // unlike the graph. Without a detector the face counts as upright in its patch, and the angle
  // follows from the mirror mode alone.
  const float angle = slantDetectorRef
                          ? slantDetectorRef.as<krf_SlantDetector>().slant(
                                work_->integral, krt_toInt32(bordered.x), krt_toInt32(bordered.y),
                                bordered.z, mirrorMode, nullptr)
                          : krf_angleInImage(0, mirrorMode);
  qde_turnInPlane(graph, angle,
                  {float(window.x + 0.5 * window.z * feature.patchWidth()),
                   float(window.y + 0.5 * window.z * feature.patchHeight())});
  return graph;
}

// The lower limit cannot go below the feature's own, while the upper one is taken as given: with
// an own minimum of 20, a call with 10 and 200 sets 20 to 200. The feature's parameters stay
// unchanged.
void kpi_RFObjectFinder::setRange(float smallest, float largest) {
  krt_require(smallest <= largest);
  const krf_ScanParam& own = featureRef.as<krf_ScanFeature>().scanParam();
  scanParam.minRefDistance = std::max(own.minRefDistance, smallest);
  scanParam.maxRefDistance = largest;
}

bool kpi_RFObjectFinder::canExecute(const krt_String& command) const {
  return command == "set range";
}

std::intptr_t kpi_RFObjectFinder::execute(const krt_String& command, const void* argument) {
  if (!canExecute(command)) return kpi_Module::execute(command, argument);
  const auto [smallest, largest] = kpi_commandArguments<float, 2>(argument);
  setRange(smallest, largest);
  return 0;
}

// The same command with its two numbers as kbs_FloatObj. It has no result to return, hence the
// null.
krt_TmplPtr<kbs_Object> kpi_RFObjectFinder::executeWithObjects(const krt_String& command,
                                                               kbs_ObjectList& arguments) {
  if (!canExecute(command)) return kpi_Module::executeWithObjects(command, arguments);
  krt_require(arguments.size() == 2);
  setRange(arguments.elementAs<kbs_FloatObj>(0).value, arguments.elementAs<kbs_FloatObj>(1).value);
  return nullptr;
}

void kpi_RFObjectFinder::resolveRefs() {
  featureRef.resolveRefs();
  slantDetectorRef.resolveRefs();
}

// Releases the references only; scan settings and mirror modes stay.
void kpi_RFObjectFinder::clear() {
  featureRef.clear();
  slantDetectorRef.clear();
}

void kpi_RFObjectFinder::fields(kbs_FieldIo& io) {
  const int32_t version = io.version(103);
  io("feature ref = ", featureRef);
  io("scan param = ", scanParam);
  // The order here is that of the stored data, not of the versions: this newer field stands before
  // the older one. Swapping the two lines would break reading.
  if (version >= 102) io("mirror arr = ", mirrorArr);
  if (version >= 101) io("slant detector ref = ", slantDetectorRef);
  if (version >= 103) {
    io("dense search if no detection = ", denseSearchIfNoDetection);
    io("image border fraction =        ", imageBorderFraction);
  }
}

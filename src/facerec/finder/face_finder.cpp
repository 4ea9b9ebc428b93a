/*
 * Scans one picture, then hands its faces out one at a time. Windows and activities gather in the
 * shared work_, either from the upright picture or from one view per slant step, and the queue
 * ranks them by activity. outProcess takes its index from that queue, so inProcess has to come
 * first and the lists must keep their order until the last face is out.
 */
#include "facerec/finder/face_finder.h"

#include <algorithm>
#include <cmath>

#include "kernel/runtime/object_class.h"
#include "pipeline/command_argument.h"
#include "rectfeature/scan/reference_graph.h"
#include "rectfeature/scan/scan.h"
#include "rectfeature/scan/suppression.h"

KBS_CLASS(qfr_FaceFinder, kpi_Module);

namespace {

// The picture's border, less what rotating has added. Near a quarter turn width and height take
// each other's place.
krf_Border borderOfView(const qfr_SlantedView& view, const kim_ByteImage& picture,
                        krf_Border border) {
  // A view that rotating has enlarged needs less border or none. With a picture 640 wide and a
  // border of 64 the target is 704: a view 680 wide gets 24 more, one 720 wide gets 0. The sum has
  // 64 bits because a large border could overflow int32_t.
  int64_t width = int64_t(picture.width()) + border.x;
  int64_t height = int64_t(picture.height()) + border.y;
  const float degrees = std::fabs(view.degrees());
  if (degrees > 45 && degrees < 135) std::swap(width, height);
  const auto margin = [](int64_t missing) {
    return int32_t(std::clamp<int64_t>(missing, 0, INT32_MAX));
  };
  return {margin(width - view.image().width()), margin(height - view.image().height())};
}

}  // namespace

void qfr_FaceFinder::inProcess() {
  work_->queue.takeSnapshot(record_);
  const auto& picture = record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  const krf_Border border = krf_borderOf(picture, scanImageBorderFraction);
  if (slant.any()) {
    scanRotated(picture, border);
  } else {
    scan(picture, border, work_->faces);
    // The scan fills no angles, but writeNextFace reads one for each window.
    work_->faces.setAllUpright();
  }
  work_->queue.startStrongestFirst(work_->faces.activities);
}

krf_ScanParam qfr_FaceFinder::scanParam() const {
  krf_ScanParam param = scanFeature.as<krf_ScanFeature>().scanParam();
  // The feature's own lower limit wins over a smaller request: with 20 there, 12 becomes 20 and 35
  // stays.
  param.minRefDistance = std::max(param.minRefDistance, minEyeDistance);
  param.maxRefDistance = maxEyeDistance;
  return param;
}

void qfr_FaceFinder::scan(const kim_ByteImage& image, krf_Border border,
                          qfr_SlantedWindows& found) {
  constexpr float keepOverlaps = 1;  // They are suppressed in the image's own coordinates.
  const auto& feature = scanFeature.as<krf_ScanFeature>();
  krf_integralImageBordered(image, *integral_, border.x, border.y);
  krf_scan(*integral_, feature, scanParam(), found.windows, found.activities, keepOverlaps,
           denseScanIfNoDetection);
  // From here on the windows no longer count the border, which both the suppression below and the
  // later mapping out of a rotated view rely on.
  for (kts_Float3DVec& window : found.windows) window = border.inImage(window);
  krf_suppressOverlaps(qfr_SAME_FACE_OVERLAP, feature.patchWidth(), feature.patchHeight(),
                       found.windows, found.activities);
}

void qfr_FaceFinder::scanRotated(const kim_ByteImage& picture, krf_Border border) {
  const auto& feature = scanFeature.as<krf_ScanFeature>();
  qfr_SlantedWindows& faces = work_->faces;
  faces.clear();
  for (int32_t step = 0; step < slant.steps; ++step) {
    const qfr_SlantedView view(picture, slant, step, work_->rotated);
    scan(view.image(), borderOfView(view, picture, border), work_->foundInView);
    faces.append(view, work_->foundInView, feature.patchWidth(), feature.patchHeight());
  }
  // Neighbouring views can find the same face, which the suppression within one view can't see.
  // The angles go along to stay matched with their windows.
  krf_suppressOverlapsPaired(qfr_SAME_FACE_OVERLAP, feature.patchWidth(), feature.patchHeight(),
                             faces.windows, faces.activities, faces.angles);
}

void qfr_FaceFinder::outProcess() {
  // A feature without reference points gives not even a best guess, and that is no success.
  if (work_->queue.isEmpty()) return record_.setApproved(false);
  const auto& feature = scanFeature.as<krf_ScanFeature>();
  work_->writeNextFace(record_, krf_referenceGraph(feature), feature.patchWidth(),
                       feature.patchHeight());
}

bool qfr_FaceFinder::canExecute(const krt_String& command) const {
  return command == "set range" || command == "set roll";
}

std::intptr_t qfr_FaceFinder::execute(const krt_String& command, const void* argument) {
  if (command == "set range") {
    const auto [smallest, largest] = kpi_commandArguments<float, 2>(argument);
    minEyeDistance = smallest;
    maxEyeDistance = std::max(smallest, largest);
  } else if (command == "set roll") {
    // setRoll would accept a zero step for a roll of 0; this command refuses it even then.
    krt_require(slant.stepAngle != 0);
    slant.execute(command, argument);
  } else {
    return kpi_Module::execute(command, argument);
  }
  return 0;
}

void qfr_FaceFinder::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("scan feature =               ", scanFeature);
  io("min eye distance =           ", minEyeDistance);
  io("max eye distance =           ", maxEyeDistance);
  io("scan image border fraction = ", scanImageBorderFraction);
  io("dense scan if no detection = ", denseScanIfNoDetection);
  slant.fields(io);
}

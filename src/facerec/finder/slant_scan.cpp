/*
 * Plans a series of slanted views, rotates the picture for each and brings what was found there
 * back to the picture. setRoll lays out the angles, a qfr_SlantedView shows one of them, and
 * append collects its windows and their angle in lists that share one index. The stored angle is
 * the view's; a face leans by its opposite, so writeNextFace negates it when it places the
 * landmarks.
 */
#include "facerec/finder/slant_scan.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "detector/angles.h"
#include "detector/pose_geometry.h"
#include "detector/window_graph.h"
#include "featurevector/image_utils.h"
#include "kernel/basic/field_io.h"
#include "kernel/runtime/convert.h"
#include "pipeline/command_argument.h"

void qfr_SlantSteps::setRoll(float largestRoll) {
  krt_require(largestRoll == 0 || (largestRoll > 0 && stepAngle != 0));
  // Rounds to the nearest step: with 22.5, a roll of 50 gives 2 steps on each side, so 5 angles
  // from -45 to 45, and a roll of 10 gives 0 and no slant.
  const int16_t eachSide =
      largestRoll == 0 ? 0 : int16_t(krt_roundToInt32(std::min(largestRoll, 180.0f) / stepAngle));
  steps = eachSide == 0 ? 0 : 2 * eachSide + 1;
  startAngle = eachSide == 0 ? 0 : float(-eachSide) * stepAngle;
}

bool qfr_SlantSteps::canExecute(const krt_String& command) {
  return command == "set roll" || command == "set roll step range";
}

bool qfr_SlantSteps::execute(const krt_String& command, const void* argument) {
  if (command == "set roll") {
    setRoll(kpi_commandArgument<float>(argument));
  } else if (command == "set roll step range") {
    const auto [step, range] = kpi_commandArguments<float, 2>(argument);
    krt_require(step > 0 && range >= 0);
    // Must be set before setRoll, which divides by it.
    stepAngle = step;
    setRoll(range);
  }
  return canExecute(command);
}

void qfr_SlantSteps::fields(kbs_FieldIo& io) {
  io("slant start angle deg = ", startAngle);
  io("slant step angle deg =  ", stepAngle);
  io("slant steps =           ", steps);
}

// The size of a rotated picture relative to the picture.
static double enlargement(const kim_ByteImage& picture, double angle) {
  // The box round a rotated picture has the area (w * c + h * s) * (w * s + h * c); this is that
  // area divided by w * h. At 45 degrees a square gives 2 and a 4:1 strip 3.125.
  const double ratio = double(picture.width()) / picture.height();
  const double c = std::fabs(std::cos(angle)), s = std::fabs(std::sin(angle));
  return (ratio * c + s) * (s + c / ratio);
}

qfr_SlantedView::qfr_SlantedView(const kim_ByteImage& picture, const qfr_SlantSteps& slant,
                                 int32_t step, kim_ByteImage& buffer)
    : image_(&picture), angle_(qde_radians(slant.startAngle + float(step) * slant.stepAngle)) {
  // No command asks for more steps. A damaged model that does would scan for days.
  krt_require(slant.steps <= 2 * INT16_MAX + 1);
  // The middle angle is computed in floats and may miss 0 slightly. The view then refers to the
  // picture itself, which has to outlive it.
  if (std::fabs(angle_) < 0.0001) {
    toPicture_.initIdentity();
  } else if (enlargement(picture, angle_) > maxEnlargement) {
    buffer.setSize(0, 0);
    image_ = &buffer;
    toPicture_.initIdentity();
  } else {
    // qfr_rotateImage returns the map into the rotated picture; windows need the way back.
    toPicture_ = qfr_rotateImage(picture, buffer, angle_).invert();
    image_ = &buffer;
  }
}

float qfr_SlantedView::degrees() const { return float(180.0 * angle_ / std::numbers::pi); }

kts_Float3DVec qfr_SlantedView::inPicture(const kts_Float3DVec& window, int32_t patchWidth,
                                          int32_t patchHeight) const {
  // Only the centre is mapped. A rotation keeps sizes, so z stays, and an upright window is
  // rebuilt about the new centre; mapping the corner instead would shift the window.
  const kts_Float2DVec centre =
      toPicture_.map(kts_Float2DVec(qde_windowCentre(window, patchWidth, patchHeight)));
  return qde_windowCorner({centre.x, centre.y, window.z}, patchWidth, patchHeight);
}

void qfr_SlantedWindows::clear() {
  windows.setSize(0);
  activities.setSize(0);
  angles.setSize(0);
}

void qfr_SlantedWindows::setAllUpright() {
  // Takes its size from the activities, so it must follow the scan that fills them.
  angles.setSize(activities.size());
  angles.fill(0);
}

void qfr_SlantedWindows::append(const qfr_SlantedView& view, const qfr_SlantedWindows& found,
                                int32_t patchWidth, int32_t patchHeight) {
  for (int32_t i = 0; i < found.windows.size(); ++i) {
    windows.append(view.inPicture(found.windows[i], patchWidth, patchHeight));
    activities.append(found.activities[i]);
    angles.append(view.angle());
  }
}

void qfr_WindowSearch::writeNextFace(kpi_CommonDCR& record, kgp_SpatialGraph graph,
                                     int32_t patchWidth, int32_t patchHeight) {
  const int32_t index = queue.next();
  const kts_Float3DVec& window = faces.windows[index];
  qfr_placeOnWindow(graph, window, -faces.angles[index], patchWidth, patchHeight);
  queue.writeFace(record, graph, qde_windowRect(window, patchWidth, patchHeight),
                  faces.activities[index]);
}

void qfr_placeOnWindow(kgp_SpatialGraph& graph, const kts_Float3DVec& window, float roll,
                       int32_t patchWidth, int32_t patchHeight) {
  // The turn is about the window's centre in the picture, so the graph has to be on the window
  // first.
  qde_moveOntoWindow(graph, window);
  qde_turnInPlane(graph, roll, kts_Float2DVec(qde_windowCentre(window, patchWidth, patchHeight)));
}

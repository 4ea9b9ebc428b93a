#include "facerec/tracker/detecting_tracker.h"

#include <string>

#include "kernel/basic/field_io.h"

int32_t qtr_DetectingTracker::track(const kim_Image& image, double time, qde_TrackInfoArr& out) {
  if (!detector.asOptional<qde_Detector>()) return 0;
  if (time < 0) {
    state_->now += 1.0 / frameRate;
  } else {
    if (now() > time) reset();
    state_->now = time;
  }
  return trackFrame(image, time, out);
}

void qtr_DetectingTracker::reset() {
  state_->now = 0;
  state_->lastDetectionTime = qtr_LONG_AGO;
}

bool qtr_DetectingTracker::isDetectionDue() const {
  return now() - state_->lastDetectionTime > detectionInterval.at(quality);
}

void qtr_DetectingTracker::configureDetector() const {
  qde_Detector& target = faceDetector();
  target.setRange(scaleRange.min, scaleRange.max);
  target.setRollRange(rollRange.min, rollRange.width());
  target.setPanRange(panRange.min, panRange.width());
  target.setTiltRange(tiltRange.min, tiltRange.width());
  target.setSensitivity(detectorSensitivity + detectorSensitivityOffset);
}

const qde_DetInfoArr& qtr_DetectingTracker::detectInRegion(const kim_Image& image) {
  state_->lastDetectionTime = now();
  faceDetector().detect(image, region, state_->detections);
  return state_->detections;
}

bool qtr_DetectingTracker::setRegion(const kts_IntRect& rect) {
  region = rect;
  return true;
}

bool qtr_DetectingTracker::setRange(float minDistance, float maxDistance) {
  scaleRange = {minDistance, maxDistance};
  return true;
}

bool qtr_DetectingTracker::setRollRange(float start, float width) {
  rollRange = {start, start + width};
  return true;
}

bool qtr_DetectingTracker::setPanRange(float start, float width) {
  panRange = {start, start + width};
  return true;
}

bool qtr_DetectingTracker::setTiltRange(float start, float width) {
  tiltRange = {start, start + width};
  return true;
}

bool qtr_DetectingTracker::setSensitivity(float value) {
  detectorSensitivity = value;
  return true;
}

bool qtr_DetectingTracker::setSmoothness(float value) {
  krt_require(value >= 0 && value <= 1);
  smoothness = value;
  return true;
}

bool qtr_DetectingTracker::setQuality(float value) {
  krt_require(value >= 0 && value <= 1);
  quality = value;
  return true;
}

void qtr_DetectingTracker::settingFields(kbs_FieldIo& io, size_t labelWidth) {
  const auto field = [&](std::string label, auto& value) {
    label.resize(labelWidth, ' ');
    io(label.c_str(), value);
  };
  field("scale range =", scaleRange);
  field("roll range =", rollRange);
  field("pan range =", panRange);
  field("tilt range =", tiltRange);
  io("detector sensitivity =        ", detectorSensitivity);
  io("detector sensitivity offset = ", detectorSensitivityOffset);
  field("quality =", quality);
  field("smoothness =", smoothness);
  field("frame rate =", frameRate);
}

// What both trackers share: the detector that finds their faces, its settings, and the clock.
#pragma once

#include <cfloat>

#include "detector/detector.h"
#include "detector/tracker.h"
#include "facerec/tracker/range.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/own_state.h"

inline constexpr double qtr_LONG_AGO = -FLT_MAX;

class qtr_DetectingTracker : public qde_Tracker {
 public:
  kbs_ObjectRef detector;       // a qde_Detector; without one, `track` does nothing at all
  qtr_Range detectionInterval;  // seconds; chosen by the quality
  kts_IntRect region;
  qtr_Range scaleRange;  // the distance of the detector's reference nodes, in pixels
  qtr_Range rollRange;   // degrees
  qtr_Range panRange;
  qtr_Range tiltRange;
  float detectorSensitivity = 0;
  float detectorSensitivityOffset = 0;  // added to it; applications don't change this part
  float quality = 1;
  float smoothness = 0;
  float frameRate = 30;  // per second, for frames without a time

  // A time before that of the last frame resets the tracker.
  int32_t track(const kim_Image& image, double time, qde_TrackInfoArr& out) final;
  void reset() override;  // an override calls it

  bool setRegion(const kts_IntRect& rect) override;
  bool setRange(float minDistance, float maxDistance) override;
  bool setRollRange(float start, float width) override;
  bool setPanRange(float start, float width) override;
  bool setTiltRange(float start, float width) override;
  bool setSensitivity(float value) override;
  bool setSmoothness(float value) override;  // fatal outside 0 to 1, as the quality
  bool setQuality(float value) override;

 protected:
  // The work of `track`, when there is a detector and the clock has been set.
  virtual int32_t trackFrame(const kim_Image& image, double frameTime, qde_TrackInfoArr& out) = 0;

  qde_Detector& faceDetector() const { return detector.as<qde_Detector>(); }
  double now() const { return state_->now; }
  bool isDetectionDue() const;
  void configureDetector() const;  // before each detection, since revisors change the settings
  const qde_DetInfoArr& detectInRegion(const kim_Image& image);
  const qde_DetInfoArr& lastDetections() const { return state_->detections; }

  // From the scale range to the frame rate. Labels are padded to that width.
  void settingFields(kbs_FieldIo& io, size_t labelWidth);

 private:
  struct State {
    double now = 0;
    double lastDetectionTime = qtr_LONG_AGO;
    qde_DetInfoArr detections;
  };
  kbs_OwnState<State> state_;
};

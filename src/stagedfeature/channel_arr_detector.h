// The settings of a face detector whose channels come from two channel arrays: pre channels that
// judge a coarse grid, and main channels that look closely where one of a similar pose has
// answered.
#pragma once

#include <span>

#include "kernel/basic/field_io.h"
#include "kernel/basic/own_state.h"
#include "stagedfeature/feature/channel_arr.h"
#include "stagedfeature/staged_detector.h"

// `Base` is a qsf_StagedDetector, `Channels` the channel array of its family.
template <class Base, class Channels>
class qsf_ChannelArrDetector : public Base {
 public:
  float minDistance = 15;  // the reference distance of a face, in pixels of the image
  float maxDistance = 1e20f;
  float minRoll = -45;  // degrees
  float maxRoll = 45;
  // Each point by which their sum is below 0 asks for one more hit in a face; each point above 0
  // switches off one stage of the main channels.
  int32_t internalSensitivity = 0;
  int32_t externalSensitivity = 0;  // the part that setSensitivity replaces
  Channels preChannels;             // may be empty
  Channels mainChannels;

  // Changes of up to 0.1 pixels or degrees are ignored.
  void setRange(float newMinDistance, float newMaxDistance) override {
    if (!differs(newMinDistance, minDistance) && !differs(newMaxDistance, maxDistance)) return;
    minDistance = newMinDistance;
    maxDistance = newMaxDistance;
    this->unprepare();
  }
  bool setRollRange(float start, float width) override {
    if (!differs(start, minRoll) && !differs(maxRoll - minRoll, width)) return true;
    minRoll = start;
    maxRoll = start + width;
    this->unprepare();
    return true;
  }
  bool setSensitivity(float value) override {
    const int32_t sensitivity = Base::wholeSensitivity(value);
    if (std::exchange(externalSensitivity, sensitivity) != sensitivity) this->unprepare();
    return true;
  }

  // The pre channels leave out windows that touch one of these; fatal unless it is a kts_IntRect.
  bool addObject(const kbs_Object& rect) override {
    exclusions_->append(kbs_as<kts_IntRect>(rect));
    return true;
  }
  bool clearObjects() override {
    exclusions_->setSize(0);
    return true;
  }

 protected:
  struct ScanLimits {
    float minScale = -1;
    float maxScale = -1;
    int32_t minHits = -1;
  };

  // Builds the channels of both arrays; there may be none for the roll range. Fatal for a model
  // without a main feature. `windowDistance` is the reference distance at scale 1.
  ScanLimits applySettings(float windowDistance) {
    krt_require(mainChannels.featureList.size() > 0);
    const float smallest = minDistance / windowDistance, largest = maxDistance / windowDistance;
    const int32_t sensitivity = int32_t(std::clamp<int64_t>(
        int64_t(internalSensitivity) + externalSensitivity, 1 - INT32_MAX, INT32_MAX));
    prepareChannels(preChannels);
    prepareChannels(mainChannels);
    mainChannels.clipStages(std::max(sensitivity, 0));
    return {.minScale = std::max(Base::smallestScale, std::min(smallest, largest)),
            .maxScale = std::max(Base::smallestScale, largest),
            .minHits = std::max(1 - sensitivity, 1)};
  }

  std::span<const kts_IntRect> excludedRects() const { return *exclusions_; }

  void rangeFields(kbs_FieldIo& io) {
    io("min distance =                ", minDistance);
    io("max distance =                ", maxDistance);
    io("min roll =                    ", minRoll);
    io("max roll =                    ", maxRoll);
  }
  void mergeFields(kbs_FieldIo& io) {
    io("overlap thr =                 ", this->mergeParam.overlapThr);
    io("outlier roll dev =            ", this->mergeParam.outlierRollDev);
    io("outlier log scale dev =       ", this->mergeParam.outlierLogScaleDev);
    io("outlier center dev =          ", this->mergeParam.outlierCenterDev);
  }
  void channelFields(kbs_FieldIo& io) {
    io("pre channels =                ", preChannels);
    io("main channels =               ", mainChannels);
    io("pan map =                     ", this->panMap);
    io("tilt map =                    ", this->tiltMap);
  }

 private:
  static bool differs(float a, float b) { return std::fabs(a - b) > 0.1; }

  void prepareChannels(Channels& channels) const {
    const int32_t width = this->patchWidth(), height = this->patchHeight();
    channels.prepare(minRoll, std::max(0.0f, maxRoll - minRoll), width, height);
    if (channels.channels().size() > 0)
      krt_require(channels.patchWidth() == width && channels.patchHeight() == height);
  }

  kbs_OwnState<krt_TmplArr<kts_IntRect>> exclusions_;
};

// The grey face detector whose channels come from two channel arrays: pre channels that judge a
// coarse grid, and main channels that look closely where one of a similar pose has answered.
#pragma once

#include "stagedfeature/feature/channel_arr.h"
#include "stagedfeature/grey/grey_detector.h"

class qlf_AdvancedDetector : public kbs_ObjectImpl<qlf_AdvancedDetector, GreyDetector> {
 public:
  float minDistance = 15;  // of the two reference nodes, in pixels of the image
  float maxDistance = 1e20f;
  float minRoll = -45;  // degrees
  float maxRoll = 45;
  // Each point by which their sum is below 0 asks for one more hit in a face; each point above 0
  // switches off one stage of the main channels.
  int32_t internalSensitivity = 0;
  int32_t externalSensitivity = -1;  // the part that setSensitivity replaces
  qlf_ChannelArr preChannels;        // may be empty
  qlf_ChannelArr mainChannels;
  kbs_ObjectRef localDetector;  // optional; refines the landmarks in graphOf with an image

  // Changes of up to 0.1 pixels or degrees are ignored.
  void setRange(float newMinDistance, float newMaxDistance) override;
  bool setRollRange(float start, float width) override;
  bool setSensitivity(float value) override;

  // The pre channels leave out windows that touch one of these; fatal unless it is a kts_IntRect.
  bool addObject(const kbs_Object& rect) override;
  bool clearObjects() override;

  using GreyDetector::graphOf;
  bool graphOf(const qde_DetInfo& info, const kim_Image& image, kgp_SpatialGraph& graph,
               float* conf) override;

  void fields(kbs_FieldIo& io);

 private:
  Preparation prepare() override;
  std::span<const kts_IntRect> exclusions() const override { return exclusions_.value; }
  void prepareChannels(qlf_ChannelArr& channels) const;

  Own<krt_TmplArr<kts_IntRect>> exclusions_;
};

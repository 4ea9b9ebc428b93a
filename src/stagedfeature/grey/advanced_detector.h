// The grey face detector with two channel arrays.
#pragma once

#include "stagedfeature/channel_arr_detector.h"
#include "stagedfeature/grey/grey_detector.h"

using qlf_GreyChannelArrDetector = qsf_ChannelArrDetector<qlf_GreyDetector, qlf_ChannelArr>;

class qlf_AdvancedDetector
    : public kbs_ObjectImpl<qlf_AdvancedDetector, qlf_GreyChannelArrDetector> {
 public:
  qlf_AdvancedDetector() { externalSensitivity = -1; }

  kbs_ObjectRef localDetector;  // optional; refines the landmarks in graphOf with an image

  using qlf_GreyDetector::graphOf;
  bool graphOf(const qde_DetInfo& info, const kim_Image& image, kgp_SpatialGraph& graph,
               float* conf) override;

  void fields(kbs_FieldIo& io);

 private:
  Preparation prepare() override;
  std::span<const kts_IntRect> exclusions() const override { return excludedRects(); }
};

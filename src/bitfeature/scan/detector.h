// The interface of the bit-feature face detectors. They report windows in parallel arrays: the
// upper left corner in pixels with the scale, and the activity, which is above 0 for a face.
#pragma once

#include "detector/detector.h"

class qbf_Detector : public kbs_ObjectImpl<qbf_Detector, qde_Detector> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other bit-feature detector
  qbf_Detector& assign(const qbf_Detector& other);          // as `copy`

  void setRange(float minDistance, float maxDistance) override = 0;

  // Both replace the arrays' contents and return the number of windows. Without a face that is
  // one window, the best guess. By default they are fatal.
  using qde_Detector::detect;
  virtual int32_t detect(const kim_ByteImage& image, kts_Float3DVecArr& windows,
                         kbs_FloatArr& activities);
  // Tests only the candidates, whose scales must not decrease. No candidates give no window.
  virtual int32_t verify(const kim_ByteImage& image, const kts_Float3DVecArr& candidates,
                         kts_Float3DVecArr& windows, kbs_FloatArr& activities);
};

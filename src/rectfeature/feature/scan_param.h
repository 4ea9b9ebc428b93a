// Which sizes a window scan looks for and how densely. Sizes are given as the distance in pixels
// between a feature's first two reference points: for faces, between the eyes.
#pragma once

#include "kernel/runtime/object_impl.h"

class krf_ScanParam : public kbs_ObjectImpl<krf_ScanParam, kbs_Object> {
 public:
  float refGridBase = 0;  // the step between windows, as a fraction of that distance
  float minRefDistance = 0;
  float maxRefDistance = 0;
  float scaleStepFactor = 0;  // from one scale to the next; a scan needs more than 1

  void fields(kbs_FieldIo& io);
};

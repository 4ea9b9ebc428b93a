// Measures the roll of a face that has been found. Angles are degrees, clockwise in the picture.
#pragma once

#include "kernel/basic/object_arr.h"
#include "kernel/basic/scratch.h"
#include "patchfeature/feature/feature.h"

class qde_DetInfoArr;
class qpf_SatScanner;

class qpf_RollEstimator : public kbs_ObjectImpl<qpf_RollEstimator, kbs_Object> {
 public:
  // n features of one class; feature k answers to the roll k * 90 / n. Turned copies of them cover
  // the rest of the circle.
  kbs_ObjectArr featureArr;

  // The roll whose feature answers most strongly, among those less than width / 2 from the centre;
  // 0 when there is none. Features that need more than `room` are left out, and when that leaves
  // none the centre is returned. `bestActivity` may be null.
  float estimate(const uint32_t* window, int32_t stride, float invDev, float centre, float width,
                 float* bestActivity, const qpf_Size& room = {INT32_MAX, INT32_MAX}) const;

  void releaseBuffers() override { turned_.reset(); }
  void fields(kbs_FieldIo& io);

 private:
  const qpf_Feature& featureOfBin(int32_t bin) const;

  kbs_Scratch<kbs_ObjectArr> turned_;  // by bin, each made on its first use
};

// Replaces the roll of each detection by the estimate within one step of a collection of
// `rollSteps` features. `estimator` holds a qpf_RollEstimator or nothing.
void qpf_refineRolls(const qpf_SatScanner& scanner, const kbs_ObjectRef& estimator,
                     int32_t rollSteps, qde_DetInfoArr& detections);

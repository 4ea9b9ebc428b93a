// Revisors find a tracked face anew near its landmarks, to undo the drift of the flow.
#pragma once

#include "detector/box_param.h"
#include "detector/detector.h"
#include "detector/ref_distance.h"
#include "kernel/basic/own_state.h"

class qtr_Revisor : public kbs_ObjectImpl<qtr_Revisor, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other revisor

  // A revisor may borrow its tracker's detector, whose settings it then changes. By default it
  // needs none.
  virtual bool needsDetector() const { return false; }
  virtual qde_Detector* detector() const { return nullptr; }
  virtual void setDetector(qde_Detector* /*detector*/) {}

  // Returns the confidence of `out`, which is above 0 when the face was found.
  virtual float revise(const kim_Image& image, const kgp_SpatialGraph& in,
                       kgp_SpatialGraph& out) = 0;
  virtual bool setSensitivity(float /*value*/) { return false; }
};

// Runs the detector in a box around the face, for sizes and poses close to the face's own.
class qtr_ScanRevisor : public kbs_ObjectImpl<qtr_ScanRevisor, qtr_Revisor> {
 public:
  qde_BoxParam region;
  qde_RefDistance refDistance;  // the two nodes by which the detector measures a face
  float sizeRatio = 0;          // of the largest face looked for to the smallest
  float rollRange = 0;          // degrees, both sides together
  float panRange = 0;
  float sensitivity = 0;  // only stored

  bool needsDetector() const override { return true; }
  qde_Detector* detector() const override { return *detector_; }
  void setDetector(qde_Detector* detector) override { *detector_ = detector; }
  // Leaves `out` alone and returns 0 when nothing is detected, -1 when there is only a best guess
  // or the box lies beside the picture.
  float revise(const kim_Image& image, const kgp_SpatialGraph& in, kgp_SpatialGraph& out) override;
  bool setSensitivity(float value) override;

  void fields(kbs_FieldIo& io);

 private:
  void narrowDetectorTo(const kgp_SpatialGraph& face) const;

  kbs_OwnState<qde_Detector*> detector_;
  kbs_OwnState<qde_DetInfoArr> detections_;
};

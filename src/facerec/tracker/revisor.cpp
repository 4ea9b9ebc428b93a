/*
 * Finds a tracked face anew by running a borrowed detector near its last landmarks.
 * qtr_ScanRevisor first narrows the detector's size, roll and pan ranges to the given graph, then
 * searches a box around it and places landmarks on the strongest hit. The detector must be set
 * beforehand, and the narrowed ranges stay on it afterwards.
 */
#include "facerec/tracker/revisor.h"

#include "detector/rotation.h"
#include "detector/scan_region.h"
#include "facerec/tracker/detections.h"
#include "facerec/tracker/version_line.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qtr_Revisor, kbs_Object);
KBS_CLASS(qtr_ScanRevisor, qtr_Revisor);

bool qtr_Revisor::operator==(const kbs_Object& other) const {
  return other.isKindOf(qtr_Revisor::descriptor());
}

void qtr_ScanRevisor::narrowDetectorTo(const kgp_SpatialGraph& face) const {
  const double distance = refDistance.compute(face);
  // The root puts the measured distance at the geometric middle: distance 60 with ratio 4 gives a
  // spread of 2 and the range 30 to 120.
  const double spread = std::sqrt(double(sizeRatio));
  detector()->setRange(float(distance / spread), float(distance * spread));
  const kts_Float3DVec angles = qde_anglesFromRotation(face.principalMat, qde_PAN_FIRST);
  const float pan = angles.y, roll = angles.z;
  // Passes the lower end and the full width: roll 10 with a range of 30 gives -5 and 30.
  detector()->setRollRange(roll - rollRange * 0.5f, rollRange);
  detector()->setPanRange(pan - panRange * 0.5f, panRange);
}

float qtr_ScanRevisor::revise(const kim_Image& image, const kgp_SpatialGraph& in,
                              kgp_SpatialGraph& out) {
  krt_require(detector());
  narrowDetectorTo(in);
  const kts_IntRect box(region.boxOfGraph(in));
  // A detector may take what is left of a box beside the picture for the whole picture.
  if (!box.isEmpty() && qde_clippedRegion(box, image.width(), image.height()).isEmpty()) return -1;
  detector()->detect(image, box, *detections_);
  if (detections_->size() == 0) return 0;
  // Stays -1 when there are detections but they hold no faces.
  float conf = -1;
  if (qtr_holdsFaces(*detections_))
    qtr_placeLandmarks(*detector(), qtr_strongest(*detections_), image, out, conf);
  return conf;
}

bool qtr_ScanRevisor::setSensitivity(float value) {
  sensitivity = value;
  return true;
}

void qtr_ScanRevisor::fields(kbs_FieldIo& io) {
  const int32_t version = qtr_version(io, descriptor(), 101);
  io("region =       ", region);
  if (version > 100) io("ref distance = ", refDistance);
  io("size ratio =   ", sizeRatio);
  io("roll range =   ", rollRange);
  io("pan range =    ", panRange);
  io("sensitivity =  ", sensitivity);
}

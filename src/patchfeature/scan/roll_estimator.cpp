/*
 * Picks the roll at which a window of the integral image gives the strongest answer. The circle is
 * cut into four bins for each stored feature: the first quarter uses the features as they are, the
 * others use turned copies that are made on first use and kept. `qpf_refineRolls` runs this for a
 * list of detections, with the window sums of the scanner's current scale.
 */
#include "patchfeature/scan/roll_estimator.h"

#include <cfloat>
#include <cmath>

#include "detector/det_info.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/scan/roll_bins.h"
#include "patchfeature/scan/sat_scanner.h"

KBS_CLASS(qpf_RollEstimator, kbs_Object);

// The remainder of the bin picks the stored feature and the quotient the quarter. With 3 features,
// bin 7 is feature 1 turned by 2 quarters, for a roll of 210. The third quarter is reached by a
// single turn backwards.
const qpf_Feature& qpf_RollEstimator::featureOfBin(int32_t bin) const {
  const int32_t binsPerQuarter = featureArr.size();
  const auto& stored = featureArr.elementAs<qpf_Feature>(bin % binsPerQuarter);
  const int32_t quarter = bin / binsPerQuarter;
  if (quarter == 0) return stored;

  turned_->setSize(4 * binsPerQuarter);
  kbs_ObjectRef& cached = (*turned_)[bin];
  if (!cached) {
    // The empty object takes the class of feature 0 whatever the bin, so the features have to
    // share one class.
    kbs_ObjectRef turned(featureArr.elementAs<qpf_Feature>(0).classId());
    turned.as<qpf_Feature>().assign(stored).turn(quarter == 3 ? -1 : quarter);
    cached = std::move(turned);
  }
  return cached.as<qpf_Feature>();
}

float qpf_RollEstimator::estimate(const uint32_t* window, int32_t stride, float invDev,
                                  float centre, float width, float* bestActivity,
                                  const qpf_Size& room) const {
  float best = -FLT_MAX;
  float bestRoll = 0;
  bool anyInRange = false;
  bool anyFitted = false;
  for (int32_t bin = 0; bin < 4 * featureArr.size(); ++bin) {
    float roll = float(bin) * qpf_rollStep(featureArr.size());
    // Rolls are reported from -180 up to but not including 180: with 2 features, bin 5 is 225 and
    // becomes -135.
    if (roll >= 180) roll -= 360;
    float distance = std::fabs(roll - centre);
    // The short way round the circle counts: -170 and 170 are 340 apart by subtraction, but really
    // 20.
    if (distance > 180) distance = 360 - distance;
    if (!(width * 0.5f > distance)) continue;
    anyInRange = true;

    const qpf_Feature& feature = featureOfBin(bin);
    if (!feature.extent().fitsInto(room)) continue;
    anyFitted = true;
    if (const float activity = feature.integralActivity(window, stride, invDev); activity > best) {
      best = activity;
      bestRoll = roll;
    }
  }
  if (bestActivity) *bestActivity = best;
  return anyInRange && !anyFitted ? centre : bestRoll;
}

void qpf_RollEstimator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("feature arr = ", featureArr);
  if (!io.reading()) return;
  for (const kbs_ObjectRef& feature : featureArr)
    krt_require(feature.as<qpf_Feature>().judgesWindows());
  // The turned copies were made from the features that have just been replaced.
  turned_.reset();
}

// Corners are converted at the scanner's current scale, so this has to run before the scanner
// moves on from the scale of the detections.
void qpf_refineRolls(const qpf_SatScanner& scanner, const kbs_ObjectRef& estimator,
                     int32_t rollSteps, qde_DetInfoArr& detections) {
  if (!estimator || rollSteps < 1) return;
  for (qde_DetInfo& info : detections) {
    int32_t x, y;
    scanner.scanPosition(info.uls, x, y);
    info.roll = scanner.estimateRoll(estimator.as<qpf_RollEstimator>(), x, y, info.roll,
                                     qpf_rollStep(rollSteps), nullptr);
  }
}

// The Kalman filter in square-root information form. Instead of the covariance P it keeps a matrix
// S with S' S = 1 / P and the vector z = S x. Measurements and time steps become more rows of the
// equations S x = z, which reflections make triangular again; no covariance is ever inverted.
//
// Time and measurement updates alternate. The state is solved for in the measurement update; after
// a time update `state` still is the one before it, while `covariance` has moved on.
#pragma once

#include "statistics/kalman.h"

class kst_KalmanSRIF : public kbs_ObjectImpl<kst_KalmanSRIF, kst_Kalman> {
 public:
  void fields(kbs_FieldIo& io);
  void timeUpdate(float dt) override;
  bool mexsUpdate() override;
  kts_FloatMat covariance() const override;

  // What the measurements should be in the present state, one value for each. System classes 2 and
  // 3 compare with that instead of jacobian . state.
  void setPrediction(const kts_FloatVec& prediction) { mexPrediction_ = prediction; }

 private:
  enum Update { NONE, MEASUREMENT, TIME };

  void initInfo();
  void updateWhitening();

  Update lastUpdate_ = NONE;
  kts_FloatMat sqrtInfoMat_;        // S
  kts_FloatVec infoVec_;            // z
  kts_FloatMat procNoiseSqrtInfo_;  // of the process noise Q, as S of P
  kts_FloatMat mexWhitening_;       // makes the noise of the measurements the unit matrix
  kts_FloatVec mexPrediction_;
};

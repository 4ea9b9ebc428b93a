// The Kalman filter as it stands in textbooks: all measurements at once, with the inverse of their
// covariance.
#pragma once

#include "statistics/kalman.h"

class kst_KalmanReg : public kbs_ObjectImpl<kst_KalmanReg, kst_CovarianceKalman> {
 public:
  void fields(kbs_FieldIo& io);
  bool mexsUpdate() override;
};

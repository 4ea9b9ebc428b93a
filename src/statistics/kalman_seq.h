// The Kalman filter that takes one measurement after the other: no matrix is inverted, but the
// noises of the measurements must be uncorrelated. What R has off its diagonal is never used.
#pragma once

#include "statistics/kalman.h"

class kst_KalmanSeq : public kbs_ObjectImpl<kst_KalmanSeq, kst_CovarianceKalman> {
 public:
  void fields(kbs_FieldIo& io);
  bool mexsUpdate() override;
  void setR(int32_t i, int32_t j, float value) override;  // off the diagonal: only a warning

 private:
  const char* warningName() const override { return "kst_KalmanSeq"; }
  void foldIn(const kts_FloatVec& jacobian, float noise, float abs);
};

#include "statistics/kalman_seq.h"

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/messages.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kst_KalmanSeq, kst_CovarianceKalman);

void kst_KalmanSeq::fields(kbs_FieldIo& io) { io.version(100); }

void kst_KalmanSeq::setR(int32_t i, int32_t j, float value) {
  if (i == j)
    kst_Kalman::setR(i, j, value);
  else
    krt_warning(
        "kst_KalmanSeq::setR( * ) : addressing an off-diagonal element in the measurement "
        "covariance matrix");
}

bool kst_KalmanSeq::mexsUpdate() {
  const int32_t count = std::exchange(mexCount_, 0);
  for (int32_t i = 0; i < count; ++i) foldIn(mexJacobian_[i], mexNoiseCov_[i][i], absMexVec_[i]);
  return true;
}

// With the gain g = P a / (a . P a + r), the covariance becomes
//   (1 - g a') P (1 - g a')' + r g g'
// which stays symmetric and positive where rounding spoils the shorter P - g a' P.
void kst_KalmanSeq::foldIn(const kts_FloatVec& a, float noise, float abs) {
  const int32_t n = stateDim();
  const kts_FloatVec p = stateCov_ * a;
  const float s = kbs_dotProductFloat(a.data(), p.data(), n) + noise;
  if (!canDivideBy(s)) {
    krt_warning("kst_KalmanSeq::mexsUpdate() : skipping a measurement without any variance");
    return;
  }
  const kts_FloatVec gain = p * (1 / s);
  stateVec_ += gain * (abs - kbs_dotProductFloat(a.data(), stateVec_.data(), n));
  for (int32_t i = 0; i < n; ++i)
    for (int32_t j = 0; j < n; ++j) stateCov_[i][j] -= gain[i] * p[j];
  const kts_FloatVec rest = stateCov_ * a;
  for (int32_t i = 0; i < n; ++i)
    for (int32_t j = 0; j < n; ++j)
      stateCov_[i][j] = stateCov_[i][j] - rest[i] * gain[j] + noise * gain[i] * gain[j];
}

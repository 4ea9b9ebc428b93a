#include "statistics/kalman_reg.h"

#include "kernel/runtime/messages.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kst_KalmanReg, kst_CovarianceKalman);

void kst_KalmanReg::fields(kbs_FieldIo& io) { io.version(100); }

// With S = H P H' + R, the covariance of the residuals, and the gain K = P H' / S:
//   x += K residuals    P -= K H P
bool kst_KalmanReg::mexsUpdate() {
  const int32_t count = std::exchange(mexCount_, 0);
  if (count == 0) return true;
  setMexCount(count);
  const kts_FloatMat h = kst_leadingBlock(mexJacobian_, stateDim(), count);
  const kts_FloatMat transposedH = h.transposed();
  kts_FloatMat s = h * stateCov_ * transposedH + kst_leadingBlock(mexNoiseCov_, count, count);
  if (count == 1) {
    if (!canDivideBy(s[0][0])) {
      krt_warning(
          "kst_KalmanReg::mexsUpdate() : the denominator of the kalman gain is poorly conditioned");
      krt_fatal();
    }
    s[0][0] = 1 / s[0][0];
  } else {
    bool regular = true;
    s.invert(&regular);
    krt_require(regular);
  }
  const kts_FloatMat gain = stateCov_ * (transposedH * s);
  stateVec_ += gain * mexResidual_.subVec(count, 0);
  stateCov_ = stateCov_ - gain * h * stateCov_;
  return true;
}

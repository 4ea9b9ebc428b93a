#include "statistics/kalman_srif.h"

#include "kernel/runtime/messages.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kst_KalmanSRIF, kst_Kalman);

// The inverse W of the lower triangular factor of a covariance C, so that W' W = 1 / C.
static bool invertRoot(const kts_FloatMat& covariance, kts_FloatMat& out) {
  bool positive = true;
  bool regular = true;
  out = covariance.cholesky(&positive).lowerInverse(&regular);
  return positive && regular;
}

static kts_FloatMat invertTransition(const kts_FloatMat& mat) {
  bool upper = true;
  for (int32_t i = 0; i < mat.height(); ++i)
    for (int32_t j = 0; j < i; ++j) upper = upper && mat[i][j] == 0;
  bool regular = true;
  kts_FloatMat result = upper ? mat.upperInverse(&regular) : mat.inverse(&regular);
  krt_require(regular);
  return result;
}

// Makes the first columns of the equations triangular.
static void triangularise(kts_FloatMat& equations, int32_t columns) {
  kts_FloatMat u, w;
  for (int32_t j = 0; j < columns; ++j) equations.householder(j, j, u, w);
}

void kst_KalmanSRIF::fields(kbs_FieldIo& io) {
  io.version(100);
  if (io.reading()) initInfo();
}

void kst_KalmanSRIF::initInfo() {
  krt_require(invertRoot(initStateCov_, sqrtInfoMat_));
  updateWhitening();
  infoVec_ = sqrtInfoMat_ * stateVec_;
}

void kst_KalmanSRIF::updateWhitening() {
  if (!mexNoiseChanged_) return;
  krt_require(invertRoot(mexNoiseCov_, mexWhitening_));
  mexNoiseChanged_ = false;
}

kts_FloatMat kst_KalmanSRIF::covariance() const {
  bool regular = true;
  const kts_FloatMat root = sqrtInfoMat_.inverse(&regular);
  krt_require(regular);
  return root * root.transposed();
}

// With the old state x = F^-1 (x' - w) put into S x = z, and W w = 0 for the noise w:
//   |  W         0      |  | w  |     | 0 |
//   | -S F^-1    S F^-1 |  | x' |  =  | z |
// Triangular, the lower half has only x' left.
void kst_KalmanSRIF::timeUpdate(float dt) {
  if (lastUpdate_ == TIME) {
    krt_warning(
        "void kst_KalmanSRIF::timeUpdate( float ) : time/mex updates must alternate, trying "
        "automatic repair by running the skipped operation now!");
    mexsUpdate();
  }
  if (updateModel(dt) && !invertRoot(procNoiseCov_, procNoiseSqrtInfo_)) {
    krt_warning(
        "void kst_KalmanSRIF::timeUpdate( float ) : something went wrong computing the process "
        "noise data equation");
    krt_fatal();
  }
  const int32_t n = stateDim();
  const kts_FloatMat a =
      sqrtInfoMat_ * invertTransition(movesState() ? transMat_ : systemJacobian_);
  infoVec_ = (movesState() ? sqrtInfoMat_ : a) * stateVec_;  // else x' = x

  kts_FloatMat equations(2 * n + 1, 2 * n);
  equations.fill(0);
  for (int32_t i = 0; i < n; ++i) {
    for (int32_t j = 0; j < n; ++j) {
      equations[i][j] = procNoiseSqrtInfo_[i][j];
      equations[n + i][j] = -a[i][j];
      equations[n + i][n + j] = a[i][j];
    }
    equations[n + i][2 * n] = infoVec_[i];
  }
  triangularise(equations, n);
  for (int32_t i = 0; i < n; ++i) {
    std::copy_n(equations[n + i].begin() + n, n, sqrtInfoMat_[i].begin());
    infoVec_[i] = equations[n + i][2 * n];
  }
  lastUpdate_ = TIME;
}

// The whitened measurements W H x = W y are more rows of S x = z.
bool kst_KalmanSRIF::mexsUpdate() {
  updateWhitening();
  const int32_t n = stateDim();
  const int32_t count = std::exchange(mexCount_, 0);
  const kts_FloatMat jacobian = kst_leadingBlock(mexJacobian_, n, count);
  const kts_FloatMat whitening = kst_leadingBlock(mexWhitening_, count, count);
  kts_FloatVec measured = absMexVec_.subVec(count, 0);
  if (predictsMeasurements()) {
    krt_require(mexPrediction_.size() == 0 || mexPrediction_.size() >= count);
    measured = (measured - mexPrediction_.subVec(count, 0)) + jacobian * stateVec_;
  }
  const kts_FloatVec whiteMeasured = whitening * measured;
  const kts_FloatMat whiteJacobian = whitening * jacobian;

  kts_FloatMat equations(n + 1, n + count);
  for (int32_t i = 0; i < n + count; ++i) {
    std::copy_n((i < n ? sqrtInfoMat_[i] : whiteJacobian[i - n]).begin(), n, equations[i].begin());
    equations[i][n] = i < n ? infoVec_[i] : whiteMeasured[i - n];
  }
  triangularise(equations, n);
  for (int32_t i = 0; i < n; ++i) {
    std::copy_n(equations[i].begin(), n, sqrtInfoMat_[i].begin());
    infoVec_[i] = equations[i][n];
  }
  stateVec_ = sqrtInfoMat_.backSubstitute(infoVec_);
  lastUpdate_ = MEASUREMENT;
  return true;
}

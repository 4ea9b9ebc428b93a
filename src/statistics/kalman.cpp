#include "statistics/kalman.h"

#include <cstdio>

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/messages.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kst_Kalman, kbs_Object);

void kst_PolynomialMat::setSize(int32_t n) {
  krt_require(int64_t(n) * n <= INT32_MAX);
  size_ = n;
  coefficients_.setSize(n * n);
}

void kst_PolynomialMat::coefficientFields(kbs_FieldIo& io, const char* name) {
  char label[64];
  for (int32_t i = 0; i < coefficients_.size(); ++i) {
    std::snprintf(label, sizeof label, "%s[%i][%i] = ", name, i / size_, i % size_);
    io(label, coefficients_[i]);
  }
}

void kst_PolynomialMat::requireOrder() const {
  for (const kts_FloatVec& element : coefficients_) krt_require(element.size() >= order);
}

void kst_PolynomialMat::evaluate(float dt, kts_FloatMat& out) const {
  out.setSize(size_, size_);
  for (int32_t i = 0; i < coefficients_.size(); ++i) {
    float sum = 0;
    float power = 1;
    for (int32_t k = 0; k < order; ++k, power *= dt) sum += coefficients_[i][k] * power;
    out[i / size_][i % size_] = sum;
  }
}

kts_FloatMat kst_leadingBlock(const kts_FloatMat& mat, int32_t width, int32_t height) {
  kts_FloatMat block(width, height);
  for (int32_t i = 0; i < height; ++i) std::copy_n(mat[i].begin(), width, block[i].begin());
  return block;
}

void kst_Kalman::fields(kbs_FieldIo& io) {
  io.version(100);
  kts_FloatMat noiseInUse = kst_leadingBlock(mexNoiseCov_, mexNoiseSize_, mexNoiseSize_);
  io("system class =", systemClass_);
  io("init state cov =", initStateCov_);
  io("mex noise cov =", noiseInUse);
  io("control input =", controlInput_);
  if (io.reading()) {
    mexNoiseCov_ = noiseInUse;
    krt_require(initStateCov_.width() == initStateCov_.height());
    krt_require(mexNoiseCov_.width() == mexNoiseCov_.height());
    krt_require(controlInput_.width() == 0 || controlInput_.height() == stateDim());
    transCoeff_.setSize(stateDim());
    procNoiseCovCoeff_.setSize(stateDim());
  }
  transCoeff_.coefficientFields(io, "transCoeff");
  procNoiseCovCoeff_.coefficientFields(io, "procNoiseCovCoeff");
  io("dTE =                    ", dt_);
  io("trans coeff order =      ", transCoeff_.order);
  io("proc noise coeff order = ", procNoiseCovCoeff_.order);
  io("state pred coeff order = ", statePredCoeffOrder_);
  if (io.reading()) prepare();
}

static void setZero(kts_FloatVec& vec, int32_t size) {
  vec.setSize(size);
  vec.fill(0);
}

void kst_Kalman::prepare() {
  transCoeff_.requireOrder();
  procNoiseCovCoeff_.requireOrder();
  mexNoiseSize_ = maxMexCount();
  mexNoiseChanged_ = true;
  modelChanged_ = true;
  mexCount_ = 0;
  setZero(stateVec_, stateDim());
  setZero(controlVec_, controlInput_.width());
  setZero(absMexVec_, maxMexCount());
  setZero(mexResidual_, maxMexCount());
  mexJacobian_.setSize(stateDim(), maxMexCount());
  stateCov_ = initStateCov_;
  systemJacobian_.initIdentity(stateDim());
}

bool kst_Kalman::updateModel(float dt) {
  if (!modelChanged_ && !(std::fabs(double(dt_ - dt)) > 1e-6)) return false;
  dt_ = dt;
  transCoeff_.evaluate(dt, transMat_);
  procNoiseCovCoeff_.evaluate(dt, procNoiseCov_);
  modelChanged_ = false;
  return true;
}

void kst_Kalman::setAbsMex(float abs, const kts_FloatVec& jacobian) {
  if (mexCount_ >= maxMexCount()) return;
  if (jacobian.size() != stateDim()) {
    krt_warning(
        "void %s::setAbsMex( float absA, kts_FloatVec cA ): jacobian of measurement equation has "
        "wrong size",
        warningName());
    return;
  }
  absMexVec_[mexCount_] = abs;
  mexResidual_[mexCount_] =
      abs - kbs_dotProductFloat(jacobian.data(), stateVec_.data(), stateDim());
  mexJacobian_[mexCount_] = jacobian;
  ++mexCount_;
}

void kst_Kalman::setAbsMex(const kts_FloatVec& abs, const kts_FloatMat& jacobian) {
  if (abs.size() > maxMexCount())
    krt_warning(
        "void kst_KalmanReg::setAbsMex( const kts_FloatVec& absA, const kts_FloatMat& cA ) : "
        "ignoring all measurements that exceed the max number %d",
        maxMexCount());
  const int32_t count = std::min(abs.size(), maxMexCount());
  krt_require(jacobian.height() >= count);
  for (int32_t i = 0; i < count; ++i) setAbsMex(abs[i], jacobian[i]);
}

void kst_Kalman::setR(int32_t i, int32_t j, float value) {
  krt_require(i >= 0 && i < maxMexCount() && j >= 0 && j < maxMexCount());
  mexNoiseCov_[i][j] = value;
  mexNoiseChanged_ = true;
}

void kst_Kalman::setMexCount(int32_t count) {
  krt_require(count >= 0 && count <= maxMexCount());
  mexNoiseSize_ = count;
}

void kst_Kalman::setSystemJacobian(const kts_FloatMat& jacobian) {
  jacobian.requireRectangular();
  krt_require(jacobian.width() == stateDim() && jacobian.height() == stateDim());
  systemJacobian_ = jacobian;
}

void kst_CovarianceKalman::timeUpdate(float dt) {
  updateModel(dt);
  if (movesState()) stateVec_ = transMat_ * stateVec_;
  stateVec_ += controlInput_ * controlVec_;
  const kts_FloatMat& jacobian = movesState() ? transMat_ : systemJacobian_;
  stateCov_ = jacobian * stateCov_ * jacobian.transposed() + procNoiseCov_;
}

void kst_CovarianceKalman::setControl(const kts_FloatVec& control) {
  krt_require(control.size() == controlInput_.width());
  controlVec_ = control;
}

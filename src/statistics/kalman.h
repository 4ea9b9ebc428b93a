// Estimates the state x of a linear system from noisy measurements:
//
//   x' = Phi x + B u + w    a time step later; the noise w has the covariance Q
//   y  = a . x + v          a measurement with its jacobian a; all v have the covariance R
//
// Phi and Q are polynomials in the time step. Three forms compute the same estimate:
// kst_KalmanReg with the covariance P of the state, kst_KalmanSeq measurement by measurement and
// without an inverse, kst_KalmanSRIF with a square root of the information, for badly conditioned
// systems.
//
// A model is read from a stream. Then hand in measurements with setAbsMex and fold them into the
// estimate with mexsUpdate; timeUpdate moves the estimate on.
#pragma once

#include <cmath>

#include "tensor/float_mat.h"

// A square matrix whose elements are polynomials in the time step.
class kst_PolynomialMat {
 public:
  void setSize(int32_t n);
  void coefficientFields(kbs_FieldIo& io, const char* name);
  void requireOrder() const;  // every element has as many coefficients as the order says
  void evaluate(float dt, kts_FloatMat& out) const;

  int32_t order = 0;  // the number of coefficients in use

 private:
  int32_t size_ = 0;
  krt_TmplArr<kts_FloatVec> coefficients_;  // of each element, row by row; k belongs to dt^k
};

class kst_Kalman : public kbs_ObjectImpl<kst_Kalman, kbs_Object> {
 public:
  void fields(kbs_FieldIo& io);
  kst_Kalman& assign(const kst_Kalman& other) {  // the copy of the actual class
    copy(other);
    return *this;
  }

  virtual void timeUpdate(float dt) = 0;
  virtual bool mexsUpdate() = 0;  // always true

  // Collects a measurement; what exceeds maxMexCount is ignored. A jacobian that doesn't have
  // stateDim values drops the measurement with a warning.
  void setAbsMex(float abs, const kts_FloatVec& jacobian);
  void setAbsMex(const kts_FloatVec& abs, const kts_FloatMat& jacobian);  // a row for each

  virtual void setR(int32_t i, int32_t j, float value);  // an element of the measurement noise
  // The leading part of R that is in use and written. The rest is kept for a later call.
  void setMexCount(int32_t count);

  int32_t stateDim() const { return initStateCov_.width(); }
  int32_t maxMexCount() const { return mexNoiseCov_.width(); }

  const kts_FloatVec& state() const { return stateVec_; }
  virtual kts_FloatMat covariance() const = 0;

  // For systems that are not linear. With system class 1 or 3 only B u moves the state, and this
  // jacobian (first the identity) stands for Phi in the covariance.
  void setSystemJacobian(const kts_FloatMat& jacobian);

 protected:
  bool movesState() const { return (systemClass_ & ~2) == 0; }
  bool predictsMeasurements() const { return uint32_t(systemClass_) > 1; }
  bool updateModel(float dt);  // true when Phi and Q were evaluated anew
  virtual const char* warningName() const { return "kst_KalmanReg"; }

  int32_t systemClass_ = 0;
  kts_FloatMat controlInput_;    // B
  kts_FloatMat mexNoiseCov_;     // R, always all of it
  int32_t mexNoiseSize_ = 0;     // the leading part of R that is in use
  bool mexNoiseChanged_ = true;  // since the square-root form looked at it
  kts_FloatMat initStateCov_;    // P before the first measurement

  kts_FloatMat transMat_;        // Phi
  kts_FloatMat procNoiseCov_;    // Q
  kts_FloatMat systemJacobian_;  // F

  kts_FloatVec stateVec_;    // x
  kts_FloatVec controlVec_;  // u
  kts_FloatMat stateCov_;    // P

  // The measurements since the last update; the arrays have room for maxMexCount of them.
  int32_t mexCount_ = 0;
  kts_FloatVec absMexVec_;
  kts_FloatVec mexResidual_;  // against the state at that time
  kts_FloatMat mexJacobian_;

 private:
  void prepare();

  kst_PolynomialMat transCoeff_;
  kst_PolynomialMat procNoiseCovCoeff_;
  int32_t statePredCoeffOrder_ = 0;  // only kept
  float dt_ = 0;                     // for which Phi and Q were evaluated
  bool modelChanged_ = true;
};

// What the two forms with a covariance have in common.
class kst_CovarianceKalman : public kst_Kalman {
 public:
  void timeUpdate(float dt) override;
  void setControl(const kts_FloatVec& control);  // u, as long as B is wide
  kts_FloatMat covariance() const override { return stateCov_; }

 protected:
  // A variance that small, or none at all, is nothing to divide by.
  static bool canDivideBy(float variance) { return std::fabs(double(variance)) > 1e-20; }
};

kts_FloatMat kst_leadingBlock(const kts_FloatMat& mat, int32_t width, int32_t height);

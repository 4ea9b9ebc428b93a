// Filters that smooth one number over time. Times are in seconds.
#pragma once

#include "kernel/basic/own_state.h"
#include "kernel/runtime/object_impl.h"
#include "tensor/float3d_vec.h"

class qtr_ScalarFilter : public kbs_ObjectImpl<qtr_ScalarFilter, kbs_Object> {
 public:
  virtual void reset() = 0;  // must come before the first measurement
  // Both return the new estimate. The larger the weight, the less the measurement is trusted; by
  // default the weight is ignored.
  virtual float filter(double time, float measurement) = 0;
  virtual float filter(double time, float measurement, float weight);
  virtual float predict(double time) const = 0;
};

// A Kalman filter for a value that changes at a constant rate. A negative time starts it afresh at
// the next measurement.
class qtr_KalmanScalarFilter : public kbs_ObjectImpl<qtr_KalmanScalarFilter, qtr_ScalarFilter> {
 public:
  // In both, x is the variance of the value, y that of the rate, and z their covariance.
  kts_Float3DVec pInit;  // at the start
  kts_Float3DVec q;      // added by each measurement, however much time has passed
  float r = 0;           // the variance of a measurement of weight 1

  void reset() override;
  float filter(double time, float measurement) override { return filter(time, measurement, 1); }
  float filter(double time, float measurement, float weight) override;
  float predict(double time) const override;

  void fields(kbs_FieldIo& io);

 private:
  struct Estimate {
    double time = 0;
    float value = 0;
    float rate = 0;
    float valueVariance = 0;
    float rateVariance = 0;
    float covariance = 0;
  };
  Estimate advancedTo(double time) const;

  kbs_OwnState<Estimate> estimate_;
};

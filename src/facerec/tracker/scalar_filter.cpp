/*
 * Smooths a number over time by estimating its value and its rate of change, together with their
 * variances and covariance. Each measurement first advances the last estimate to the new time and
 * then corrects it by a share of the difference. The state lives in one Estimate, whose negative
 * time means that the next measurement starts afresh.
 */
#include "facerec/tracker/scalar_filter.h"

#include <cfloat>

#include "facerec/tracker/version_line.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qtr_ScalarFilter, kbs_Object);
KBS_CLASS(qtr_KalmanScalarFilter, qtr_ScalarFilter);

float qtr_ScalarFilter::filter(double time, float measurement, float) {
  return filter(time, measurement);
}

// Only the time is changed; the other members stay until the next measurement overwrites them.
void qtr_KalmanScalarFilter::reset() { estimate_->time = -FLT_MAX; }

auto qtr_KalmanScalarFilter::advancedTo(double time) const -> Estimate {
  const Estimate& last = *estimate_;
  const auto dt = float(time - last.time);
  return {.time = time,
          .value = last.value + last.rate * dt,
          .rate = last.rate,
          .valueVariance =
              last.valueVariance + q.x + 2 * dt * last.covariance + dt * dt * last.rateVariance,
          .rateVariance = last.rateVariance + q.y,
          .covariance = last.covariance + dt * last.rateVariance + q.z};
}

float qtr_KalmanScalarFilter::filter(double time, float measurement, float weight) {
  if (estimate_->time < 0) {
    *estimate_ = {time, measurement, 0, pInit.x, pInit.y, pInit.z};
    return measurement;
  }
  // The update below reads the prior alone, so the order in which the new members are computed
  // does not matter.
  const Estimate prior = advancedTo(time);
  const float innovation = measurement - prior.value;
  const float innovationVariance = weight * r + prior.valueVariance;
  // A variance of 0 gives gains of 0, which keeps the prediction and avoids a division by zero.
  const float precision = innovationVariance > 0 ? 1 / innovationVariance : 0;
  // With a prior variance of 3, r = 1 and weight 1, the precision is 1/4 and the gain 0.75, so an
  // innovation of 4 moves the value by 3.
  const float valueGain = precision * prior.valueVariance;
  const float rateGain = precision * prior.covariance;
  *estimate_ = {.time = time,
                .value = prior.value + valueGain * innovation,
                .rate = prior.rate + rateGain * innovation,
                .valueVariance = prior.valueVariance - valueGain * prior.valueVariance,
                .rateVariance = prior.rateVariance - rateGain * prior.covariance,
                .covariance = prior.covariance - valueGain * prior.covariance};
  return estimate_->value;
}

float qtr_KalmanScalarFilter::predict(double time) const {
  return float(estimate_->value + estimate_->rate * (time - estimate_->time));
}

void qtr_KalmanScalarFilter::fields(kbs_FieldIo& io) {
  qtr_version(io, descriptor(), 100);
  io("p init = ", pInit);
  io("q =      ", q);
  io("r =      ", r);
}

// How a list of scores becomes one.
#pragma once

#include <cmath>
#include <cstdint>

#include "kernel/basic/enum_names.h"

enum qfr_SimNorm : int32_t {
  qfr_SIM_NORM_MAX = 0,  // never below 0
  qfr_SIM_NORM_AVG = 1,
  qfr_SIM_NORM_RMS = 2,
};

inline constexpr kbs_EnumName qfr_simNormRows[] = {{qfr_SIM_NORM_MAX, "qfr_SIM_NORM_MAX"},
                                                   {qfr_SIM_NORM_AVG, "qfr_SIM_NORM_AVG"},
                                                   {qfr_SIM_NORM_RMS, "qfr_SIM_NORM_RMS"}};
inline constexpr kbs_EnumNames qfr_simNormNames(qfr_simNormRows);

// Keeps the running totals for all three norms, so the norm can be chosen after the scores are in.
// Scores 3 and 4 give 4 as maximum, 3.5 as average and about 3.54 as RMS, the root of 25 / 2.
class qfr_SimNormSum {
 public:
  void add(float score) {
    ++count_;
    sum_ += double(score);
    // Widened before multiplying, as the square of a large float would overflow in float.
    squares_ += double(score) * double(score);
    if (score > max_) max_ = score;
  }
  float value(qfr_SimNorm norm) const {  // 0 when there was no score
    if (count_ == 0) return 0;
    switch (norm) {
      case qfr_SIM_NORM_MAX:
        return max_;
      case qfr_SIM_NORM_AVG:
        return float(sum_ / double(count_));
      case qfr_SIM_NORM_RMS:
        return float(std::sqrt(squares_ / double(count_)));
    }
    // Reached only with a value outside the enum.
    return 0;
  }

 private:
  int64_t count_ = 0;
  double sum_ = 0;
  double squares_ = 0;
  float max_ = 0;
};

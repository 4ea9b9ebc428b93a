// Squeezes any activity into the range from -1 to 1.
#pragma once

#include <cmath>

// tanh(x / 2), in the form whose last digits the trained thresholds know. Neither branch overflows.
inline double kbs_squash(double x) {
  const double e = std::exp(x > 0 ? -x : x);
  return x > 0 ? (1 - e) / (1 + e) : (e - 1) / (e + 1);
}

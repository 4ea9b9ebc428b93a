// The minimal-standard random numbers: each state is the next one's seed.
#pragma once

#include <cstdint>

uint32_t kbs_nextRandom(uint32_t state);  // 1 to 2147483646
double kbs_nextRandomUnit(double state);  // the same as a fraction of 2147483647

// Sums of products. The float sums run in one order, element by element, so that a score is the
// same number everywhere; speed comes from computing several sums at once.
#pragma once

#include <cstdint>

int32_t kbs_dotProductShort(const int16_t* a, const int16_t* b, int32_t n);  // wraps
float kbs_dotProductFloat(const float* a, const float* b, int32_t n);
double kbs_dotProductDouble(const double* a, const double* b, int32_t n);

// out[i] = the dot product of row i with x, each the same bits as kbs_dotProductFloat.
void kbs_dotProductRows(const float* const* rows, int32_t count, const float* x, int32_t n,
                        float* out);

/*
 * Provides simple vector maps: copying, scaling, adding, normalising, averaging pairs, cutting out
 * a window and expanding into polynomial terms. Several are registered as two classes that share
 * one base. The pair and polynomial maps read their input while filling the output, so they first
 * copy an input that is also the output.
 */
#include "featurevector/operators/element_maps.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "kernel/runtime/object_class.h"

KBS_CLASS(qop_IdentityVecMap, qop_IdentityMap);
KBS_CLASS(qqc_IdentityVecMap, qop_IdentityMap);
KBS_CLASS(qop_ScaleVecMap, qop_ScaleMap);
KBS_CLASS(qqc_ScaleVecMap, qop_ScaleMap);
KBS_CLASS(qop_AddVecMap, qop_AddMap);
KBS_CLASS(qqc_AddVecMap, qop_AddMap);
KBS_CLASS(qop_L2NormVecMap, qop_L2NormMap);
KBS_CLASS(qqc_L2NormVecMap, qop_L2NormMap);
KBS_CLASS(qop_PairAvgVecMap, qop_PairAvgMap);
KBS_CLASS(qqc_PairAvgVecMap, qop_PairAvgMap);
KBS_CLASS(qop_SubVecMap, qop_WindowMap);
KBS_CLASS(qqc_SubVecMap, qop_WindowMap);
KBS_CLASS(qop_SquVecMap, kts_VectorMap);
KBS_CLASS(qop_CubVecMap, kts_VectorMap);

namespace {

// Averages two angles along the shorter arc, provided both lie within -pi to pi. For 3 and -2 the
// plain mean 0.5 points the wrong way, so pi is subtracted and the result is about -2.64.
float meanAngle(float a, float b) {
  const float mean = (a + b) * 0.5f;
  if (!(double(std::fabs(b - a)) > std::numbers::pi)) return mean;
  return mean < 0 ? mean + std::numbers::pi_v<float> : mean - std::numbers::pi_v<float>;
}

// The number of monomials up to a degree, which is (variables + degree) choose degree.
int32_t monomialCount(int32_t variables, int32_t degree) {
  int64_t count = 1;
  for (int64_t k = 1; k <= degree; ++k) {
    // The division leaves no remainder, since each step yields a binomial coefficient. Three
    // variables and degree 2 give 4, then 4 * 5 / 2 = 10. Checking the count in every round keeps
    // the next product within 64 bits.
    count = count * (variables + k) / k;
    krt_require(count <= INT32_MAX);
  }
  return int32_t(count);
}

}  // namespace

void qop_IdentityMap::map(const kts_FloatVec& in, kts_FloatVec& out) const { out = in; }

void qop_ScaleMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  out = in;
  out *= factor;
}

void qop_ScaleMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("factor = ", factor);
}

void qop_AddMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  out = in;
  out += vec;
}

void qop_AddMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("vec = ", vec);
}

void qop_L2NormMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  double squares = 0;
  for (float value : in) squares += double(value * value);
  const double length = std::sqrt(squares);
  out = in;
  // Vectors of almost no length are copied unscaled, so zeros stay zeros instead of becoming NaN.
  if (length > 1e-30) out *= float(1 / length);
}

void qop_L2NormMap::fields(kbs_FieldIo& io) { io.bareVersion(100); }

void qop_PairAvgMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  if (&in == &out) return map(kts_FloatVec(in), out);
  krt_require(offs == -1 || (offs > 0 && offs <= in.size()));
  const int32_t half = in.size() / 2;
  const int32_t distance = offs == -1 ? half : offs;
  // An offset above half the input leaves room for only one, shorter run of pairs: 8 values with
  // offset 6 give the pairs (0,6) and (1,7). An input of 0 or 1 values with offset -1 gives an
  // empty output, so the loop below never runs with a step of 0.
  out.setSize(distance > half ? in.size() - distance : half);
  // Input is consumed in blocks of two runs, each as long as the offset. For 8 values and offset 2
  // the index pairs are (0,2), (1,3), (4,6) and (5,7).
  for (int32_t done = 0; done < out.size(); done += distance) {
    const int32_t pairs = std::min(distance, out.size() - done);
    // A last, partial block can still reach past the input. With 8 values and offset 3, the second
    // block would need 6 + 3 + 1 = 10 values and is refused.
    krt_require(2 * int64_t(done) + distance + pairs <= in.size());
    const float* first = in.data() + 2 * done;
    const float* second = first + distance;
    for (int32_t i = 0; i < pairs; ++i)
      out[done + i] = phsAvg ? meanAngle(first[i], second[i]) : (first[i] + second[i]) * 0.5f;
  }
}

void qop_PairAvgMap::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("offs = ", offs);
  if (version >= 101) io("phs avg = ", phsAvg);
}

void qop_WindowMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("offs = ", offs);
  io("size = ", size);
}

void qop_SubVecMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  // The offset is checked before it is subtracted, so the last comparison cannot overflow, as
  // adding offset and size could.
  krt_require(offs >= 0 && offs <= in.size() && size >= -1 && size <= in.size() - offs);
  out = in.subVec(size == -1 ? in.size() : size, offs);
}

void qqc_SubVecMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  out = in.subVec(size == -1 ? in.size() : size, offs);
}

void qop_SquVecMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  if (&in == &out) return map(kts_FloatVec(in), out);
  // The size must equal the number of writes below, because the write pointer is not checked.
  // Input (a, b) gives 1, a, aa, ab, b, bb, which is 6 values.
  out.setSize(monomialCount(in.size(), 2));
  float* next = out.data();
  *next++ = 1;
  for (int32_t i = 0; i < in.size(); ++i) {
    *next++ = in[i];
    for (int32_t j = i; j < in.size(); ++j) *next++ = in[i] * in[j];
  }
}

void qop_SquVecMap::fields(kbs_FieldIo& io) { io.bareVersion(100); }

void qop_CubVecMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  if (&in == &out) return map(kts_FloatVec(in), out);
  out.setExactSize(false);
  out.setSize(monomialCount(in.size(), 3));
  float* next = out.data();
  *next++ = 1;
  for (int32_t i = 0; i < in.size(); ++i) {
    *next++ = in[i];
    // Starting j at i and k at j produces each monomial once. Input (a, b) gives 1, a, aa, aaa,
    // aab, ab, abb, b, bb, bbb, and a trained model depends on this order.
    for (int32_t j = i; j < in.size(); ++j) {
      const float product = in[i] * in[j];
      *next++ = product;
      for (int32_t k = j; k < in.size(); ++k) *next++ = in[k] * product;
    }
  }
}

void qop_CubVecMap::fields(kbs_FieldIo& io) { io.bareVersion(100); }

/*
 * Adjusts arrays of scores in place, using a statistic of the array itself. The averaging classes
 * shift a mean to one half, while the factor classes scale by a norm or by the spread. Two further
 * classes combine others: one runs a list in sequence, the other applies a normaliser to the
 * scores inside a window. Positions never change, so callers can still match scores to cues.
 */
#include "featurevector/maps/sim_normers.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "kernel/basic/dot_product.h"
#include "kernel/basic/int_arr.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qfs_SimNormer, kbs_Object);
KBS_CLASS(qfs_DummySimNormer, qfs_SimNormer);
KBS_CLASS(qfs_AvgSimNormer, qfs_SimNormer);
KBS_CLASS(qfs_MaxQSimNormer, qfs_SimNormer);
KBS_CLASS(qfs_L1SimNormer, qfs_SimNormer);
KBS_CLASS(qfs_L2SimNormer, qfs_SimNormer);
KBS_CLASS(qfs_StdDevSimNormer, qfs_SimNormer);
KBS_CLASS(qfs_SimNormerArr, qfs_SimNormer);
KBS_CLASS(qfs_WindowSimNormer, qfs_SimNormer);

namespace {

// A score equal to the level becomes 0.5. With level 0.4, a score of 0.8 becomes (0.8 + 0.6) / 2 =
// 0.7.
void moveToOneHalf(kbs_FloatArr& scores, float level) {
  for (float& score : scores) score = (score + (1 - level)) * 0.5f;
}

void scale(kbs_FloatArr& scores, float factor) {
  for (float& score : scores) score *= factor;
}

float sumOfSquares(const kbs_FloatArr& scores) {
  return kbs_dotProductFloat(scores.data(), scores.data(), scores.size());
}

void factorFields(kbs_FieldIo& io, float& factor) {
  io.bareVersion(100);
  io("factor = ", factor);
}

}  // namespace

bool qfs_SimNormer::operator==(const kbs_Object& other) const {
  // Parameters such as a factor or a nested normaliser play no part in the comparison.
  return other.isKindOf(descriptor());
}

void qfs_AvgSimNormer::normalize(kbs_FloatArr& scores) const {
  if (scores.size() > 0) moveToOneHalf(scores, scores.mean());
}

void qfs_MaxQSimNormer::normalize(kbs_FloatArr& scores) const {
  // The quarter is rounded down: 10 scores use the best 2, and fewer than 4 stay unchanged.
  const int32_t quarter = scores.size() / 4;
  if (quarter == 0) return;
  kbs_FloatArr sorted;
  // Sorting goes into a separate array because the order of the scores ties them to their cues.
  sorted.sort(scores, kbs_DESCENDING);
  const float sum = std::accumulate(sorted.begin(), sorted.begin() + quarter, 0.0f);
  moveToOneHalf(scores, sum / float(quarter));
}

void qfs_L1SimNormer::normalize(kbs_FloatArr& scores) const {
  float sum = 0;
  for (const float score : scores) sum += std::fabs(score);
  // Scores 1 and -3 with factor 0.25 are multiplied by 2 * 0.25 / 4 = 0.125, which makes their
  // mean absolute value 0.25.
  if (sum > 0) scale(scores, float(scores.size()) * factor / sum);
}

void qfs_L2SimNormer::normalize(kbs_FloatArr& scores) const {
  const float squares = sumOfSquares(scores);
  // Scores 0.5 and -0.5 have squares summing to 0.5. The multiplier is 0.25 * sqrt(2 / 0.5) = 0.5,
  // giving 0.25 and -0.25.
  if (squares > 0) scale(scores, float(factor * std::sqrt(double(float(scores.size()) / squares))));
}

void qfs_StdDevSimNormer::normalize(kbs_FloatArr& scores) const {
  // Equal scores have no spread. What is computed for them is a rounding error.
  const auto isFirst = [&](float score) { return score == scores[0]; };
  // An empty array also returns here, before the division by its size.
  if (std::all_of(scores.begin(), scores.end(), isFirst)) return;
  const float count = float(scores.size());
  const float mean = std::accumulate(scores.begin(), scores.end(), 0.0f) / count;
  const float deviation = std::sqrt(sumOfSquares(scores) / count - mean * mean);
  // Rounding can push the variance below zero and make the root NaN; the test then leaves the
  // scores alone. Scores 0.2 and 0.6 have deviation 0.2, so factor 0.1 turns them into 0.1 and
  // 0.3.
  if (deviation > 0) scale(scores, factor / deviation);
}

void qfs_SimNormerArr::normalize(kbs_FloatArr& scores) const {
  // Later normalisers work on the output of earlier ones, so the order of the list matters.
  for (const kbs_ObjectRef& normer : arr) normer.as<qfs_SimNormer>().normalize(scores);
}

void qfs_WindowSimNormer::normalize(kbs_FloatArr& scores) const {
  if (!simNormer) return;
  const float width = maxSim - minSim;
  // A window of zero width makes this infinite, but no score can then lie inside, so it is not
  // used.
  const float inverseWidth = 1 / width;
  kbs_FloatArr inside;
  kbs_IntArr places;
  for (int32_t i = 0; i < scores.size(); ++i) {
    if (scores[i] >= minSim && scores[i] < maxSim) {
      inside.append((scores[i] - minSim) * inverseWidth);
      places.append(i);
    }
  }
  if (inside.size() == 0) return;
  simNormer.as<qfs_SimNormer>().normalize(inside);
  // In a window from 0.4 to 0.8, a score of 0.6 enters as 0.5; if that becomes 0.25, 0.5 is
  // written back. Results are not clamped and may land outside the window.
  for (int32_t i = 0; i < inside.size(); ++i) scores[places[i]] = inside[i] * width + minSim;
}

void qfs_DummySimNormer::fields(kbs_FieldIo& io) { io.bareVersion(100); }
void qfs_AvgSimNormer::fields(kbs_FieldIo& io) { io.bareVersion(100); }
void qfs_MaxQSimNormer::fields(kbs_FieldIo& io) { io.bareVersion(100); }
void qfs_L1SimNormer::fields(kbs_FieldIo& io) { factorFields(io, factor); }
void qfs_L2SimNormer::fields(kbs_FieldIo& io) { factorFields(io, factor); }
void qfs_StdDevSimNormer::fields(kbs_FieldIo& io) { factorFields(io, factor); }

void qfs_SimNormerArr::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("arr = ", arr);
}

void qfs_WindowSimNormer::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("min sim = ", minSim);
  io("max sim = ", maxSim);
  io("sim normer = ", simNormer);
}

/*
 * Scores a face by a weighted sum of single magnitudes and of products of two. `prepare` checks
 * that the dimension, locations, indices and weights agree, and sets up the kernels; it runs after
 * reading, or else at the first evaluation. Its checks are what lets the loop in `evaluate` index
 * the magnitudes without testing again.
 */
#include "facerec/gender/log_loss_gabor_feature.h"

#include "image/face_side.h"
#include "kernel/basic/exact_field.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qgc_LogLossGaborFeature, kbs_Object);

static constexpr int32_t linearTerm = -1;

void qgc_LogLossGaborFeature::prepare() {
  // Multiplied in 64 bits, so that the range check sees the true product.
  const int64_t kernels = int64_t(levels) * orientations;
  krt_require(kernels >= 0 && kernels <= INT32_MAX);
  // With 8 levels and 8 orientations, 10 locations need a dimension of 640.
  krt_require(kernels * gaborLocations.size() == featureDimension);
  krt_require(featureIndices.size() == featureWeights.size());
  for (const kts_Int2DVec& term : featureIndices)
    krt_require(term.x >= 0 && term.x < featureDimension && term.y >= linearTerm &&
                term.y < featureDimension);
  work_->jets.bank.init(levels, orientations, maximum, factor, sigma, precision);
  work_->prepared = true;
}

float qgc_LogLossGaborFeature::evaluate(const kim_ByteImage& image, const kgp_SpatialGraph& graph) {
  if (!work_->prepared) prepare();
  if (featureIndices.size() == 0) return 0;
  const kbs_FloatArr& magnitudes =
      work_->jets.magnitudes(image, graph, refGraph, kim_faceSide(workSize), gaborLocations);
  float sum = 0;
  for (int32_t i = 0; i < featureIndices.size(); ++i) {
    const auto [first, second] = featureIndices[i];
    // With a weight of 2, the term (3, -1) adds twice magnitude 3, and the term (3, 5) adds twice
    // the product of magnitudes 3 and 5.
    sum += magnitudes[first] * featureWeights[i] * (second == linearTerm ? 1 : magnitudes[second]);
  }
  return sum * scoreAdjustFactor;
}

void qgc_LogLossGaborFeature::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("feature dimension = ", featureDimension);
  io("feature indices = ", featureIndices);
  io("feature weights = ", featureWeights);
  io("gabor locations = ", gaborLocations);
  io("ref graph = ", refGraph);
  io("levels = ", levels);
  io("orientations = ", orientations);
  kbs_exactField(io, "maximum = ", maximum);
  kbs_exactField(io, "factor = ", factor);
  kbs_exactField(io, "sigma = ", sigma);
  kbs_exactField(io, "precision = ", precision);
  io("work size = ", workSize);
  io("score adjust factor = ", scoreAdjustFactor);
  if (io.reading()) prepare();
}

/*
 * Gives access to one sample in several kinds of containers and adds up the weights of wrongly
 * classified samples. The container is found by comparing classes one after the other, at each
 * access. knn_weightedError fetches its samples this way and runs the net on each.
 */
#include "neuralnet/training_samples.h"

#include "kernel/basic/object_list.h"
#include "neuralnet/net.h"
#include "tensor/float_vec_arr.h"

// Compares the class itself, so an object of a derived class gives null.
template <class Samples>
static const Samples* exactly(const kbs_Object& samples) {
  return samples.classId().id == Samples::descriptor().id ? &kbs_as<Samples>(samples) : nullptr;
}

template <class Samples>
static const kbs_FloatArr& elementOf(const Samples& samples, int32_t i) {
  krt_require(i >= 0 && i < samples.size());
  return samples[i];
}

const kbs_FloatArr& knn_sampleVector(const kbs_Object& samples, int32_t i) {
  if (const auto* arrays = exactly<kbs_FloatArrArr>(samples)) return elementOf(*arrays, i);
  if (const auto* vectors = exactly<kts_FloatVecArr>(samples)) return elementOf(*vectors, i);
  if (const auto* objects = exactly<kbs_ObjectArr>(samples))
    return objects->elementAs<kbs_FloatArr>(i);
  const auto* list = exactly<kbs_ObjectList>(samples);
  // The last kind that is accepted; anything else has given null by now.
  krt_require(list);
  return list->elementAs<kbs_FloatArr>(i);
}

float knn_weightedError(knn_Net& net, const kbs_Object& samples, const kbs_FloatArr& labels,
                        const kbs_FloatArr& weights, float threshold) {
  krt_require(weights.size() >= labels.size());
  float sum = 0;
  for (int32_t i = 0; i < labels.size(); ++i) {
    const float output = net.firstOutput(knn_sampleVector(samples, i));
    // An output equal to the threshold lies on the lower side: with a threshold of 0.5, an output
    // of 0.5 and a label of 1 count as an error.
    if ((output > threshold) != (labels[i] > threshold)) sum += weights[i];
  }
  return sum;
}

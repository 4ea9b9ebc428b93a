// A vote of networks on a yes-or-no question. Each was trained on samples weighted by how badly the
// ones before it did on them.
//
// What it has learned lives only in the object that was trained: neither copies nor streams have
// it.
#pragma once

#include "kernel/basic/object_arr.h"
#include "neuralnet/net.h"

class knn_BoostedClassifier : public kbs_ObjectImpl<knn_BoostedClassifier, knn_Net> {
 public:
  knn_BoostedClassifier() = default;
  knn_BoostedClassifier(const knn_BoostedClassifier& other) : kbs_ObjectImpl(other) {}
  knn_BoostedClassifier& operator=(const knn_BoostedClassifier&) { return *this; }

  void fields(kbs_FieldIo& io);

  int32_t inputSize() const override;
  int32_t outputSize() const override { return 1; }
  float firstOutput(const kbs_FloatArr& input) override;  // the share of the votes for yes

  using knn_Net::train;
  using knn_Net::trainWeighted;
  float train(const kbs_Object& inputs, const kbs_FloatArr& labels,
              const kbs_Object& param) override;  // both answers weigh the same
  float trainWeighted(const kbs_Object& inputs, const kbs_FloatArr& labels,
                      const kbs_FloatArr& weights, const kbs_Object& param) override;

  const kbs_ObjectArr& classifiers() const { return classifiers_; }
  const kbs_FloatArr& classifierWeights() const { return classifierWeights_; }
  const kbs_FloatArr& sampleWeights() const { return sampleWeights_; }  // after the last round

 private:
  kbs_ObjectArr classifiers_;
  kbs_FloatArr classifierWeights_;
  kbs_FloatArr sampleWeights_;
};

/*
 * Gives the base classes their default behaviour. Operations a derived class does not override end
 * in krt_fatal, while firstOutput and train are built on the virtual evaluate and trainWeighted. A
 * class that overrides those two therefore gets the others as well. Reading also consumes fields
 * of old streams that no longer have a member to go to.
 */
#include "neuralnet/net.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(knn_Net, kbs_Object);
KBS_ABSTRACT_CLASS(knn_Node, knn_Net);
KBS_ABSTRACT_CLASS(knn_Layer, kbs_Object);

void knn_Net::fields(kbs_FieldIo& io) {
  // Streams of version 100 carry a tag here. It has to be read, though dropped, so that the next
  // field is found in its place.
  if (io.bareVersion(101) == 100) {
    kbs_String unused;
    io("tag =", unused);
  }
}

void knn_Net::draw(kgr_Graphics&, int32_t, int32_t) const { krt_fatal(); }

void knn_Net::drawScaled(kgr_Graphics&, int32_t, int32_t, int32_t, int32_t) const { krt_fatal(); }

const kbs_FloatArr& knn_Net::evaluate(const kbs_FloatArr&) { krt_fatal(); }

float knn_Net::firstOutput(const kbs_FloatArr& input) {
  const kbs_FloatArr& output = evaluate(input);
  // An evaluation without outputs has no first element to return.
  krt_require(output.size() > 0);
  return output[0];
}

const kbs_FloatArr& knn_Net::trainSample(const kbs_FloatArr&, const kbs_FloatArr&,
                                         const kbs_Object&) {
  krt_fatal();
}

float knn_Net::trainSample(const kbs_FloatArr&, float, const kbs_Object&) { krt_fatal(); }

// Four samples get 0.25 each. For a count of 0 the quotient is infinite, but there is no element
// to take it.
static kbs_FloatArr uniformWeights(int32_t count) {
  kbs_FloatArr weights(count);
  weights.fill(float(1.0 / count));
  return weights;
}

// The weights add up to 1, which turns a weighted sum of errors into their mean.
float knn_Net::train(const kbs_Object& inputs, const kbs_FloatArrArr& targets,
                     const kbs_Object& param) {
  return trainWeighted(inputs, targets, uniformWeights(targets.size()), param);
}

float knn_Net::train(const kbs_Object& inputs, const kbs_FloatArr& labels,
                     const kbs_Object& param) {
  return trainWeighted(inputs, labels, uniformWeights(labels.size()), param);
}

float knn_Net::trainWeighted(const kbs_Object&, const kbs_FloatArrArr&, const kbs_FloatArr&,
                             const kbs_Object&) {
  krt_fatal();
}

float knn_Net::trainWeighted(const kbs_Object&, const kbs_FloatArr&, const kbs_FloatArr&,
                             const kbs_Object&) {
  krt_fatal();
}

// Goes past knn_Net straight to kbs_Object. read does the same, and the two must stay alike for a
// node to read back what it wrote.
ksm_OutStream& knn_Node::write(ksm_OutStream& out) const { return kbs_Object::write(out); }

ksm_InStream& knn_Node::read(ksm_InStream& in) { return kbs_Object::read(in); }

void knn_Layer::draw(kgr_Graphics&, int32_t, int32_t) const { krt_fatal(); }

void knn_Layer::drawScaled(kgr_Graphics&, int32_t, int32_t, int32_t, int32_t) const { krt_fatal(); }

void knn_readActivatorType(kbs_FieldIo& io) {
  static constexpr kbs_EnumName rows[] = {{1, "knn_S_ACTIVATOR"}, {2, "knn_Z_ACTIVATOR"}};
  static constexpr kbs_EnumNames names(rows);
  int32_t unused = 1;
  io("activator type =", unused, names);
}

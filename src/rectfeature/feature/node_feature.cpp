/*
 * Scores a window by walking down from a node, where the response of its feature picks the upper
 * or the lower child. The three forms of evaluation share treeScore and differ only in the call
 * they make on a feature. The first node with the chain path hands the rest of the walk to
 * chainScore, which replaces the verdict of -1 or 1 by a margin.
 */
#include "rectfeature/feature/node_feature.h"

#include <algorithm>

#include "kernel/runtime/object_class.h"
#include "rectfeature/feature/stages.h"

KBS_CLASS(krf_NodeFeature, krf_Feature);

const krf_Feature& krf_NodeFeature::ownFeature() const {
  krt_require(feature());
  return *feature();
}

// respond(feature) evaluates a feature in the form in which the node was asked.
template <class Respond>
float krf_NodeFeature::treeScore(Respond respond) const {
  const krf_NodeFeature* node = this;
  while (node && node->feature()) {
    if (node->path == krf_CHAIN_PATH) return node->chainScore(respond);
    const bool upper = respond(*node->feature()) >= node->threshold;
    // A response of 5 against a threshold of 3 is upper: it ends the walk with -1 at a lower-path
    // node and leads on at an upper-path one.
    if (node->path == (upper ? krf_LOWER_PATH : krf_UPPER_PATH)) return -1;
    node = upper ? node->upperNode() : node->lowerNode();
  }
  return 1;
}

template <class Respond>
float krf_NodeFeature::chainScore(Respond respond) const {
  const krf_NodeFeature* node = this;
  float sum = 0;
  for (int32_t depth = 1;; ++depth) {
    // Unlike in treeScore, a child without a feature is fatal here.
    const float margin = respond(node->ownFeature()) - node->threshold;
    const bool passed = margin >= 0;
    if (passed) sum += margin;
    node = passed ? node->upperNode() : node->lowerNode();
    // Margins of 0.5, -0.2 and 0.4 give 0.9 / 3 = 0.3: a failed node adds nothing but counts in
    // the depth. When the last node fails, the sum is dropped and its own margin is the score,
    // though never below -1.
    if (!node) return std::max(-1.0f, passed ? sum / float(depth) : margin);
  }
}

float krf_NodeFeature::evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                                int32_t mirrorMode) const {
  return treeScore([&](const krf_Feature& feature) {
    return feature.evaluate(integral, x, y, scale, mirrorMode);
  });
}

float krf_NodeFeature::evaluate(const kim_IntImage& integral, int32_t x, int32_t y,
                                float scale) const {
  return treeScore(
      [&](const krf_Feature& feature) { return feature.evaluate(integral, x, y, scale); });
}

float krf_NodeFeature::evaluatePatch(const kim_IntImage& patchIntegral, float scale) const {
  return treeScore(
      [&](const krf_Feature& feature) { return feature.evaluatePatch(patchIntegral, scale); });
}

krf_NodeFeature* krf_NodeFeature::findNode(int32_t wantedId) {
  for (krf_NodeFeature* node = this; node; node = node->lowerNode()) {
    if (node->id == wantedId) return node;
    if (!node->upperNode()) continue;
    if (krf_NodeFeature* found = node->upperNode()->findNode(wantedId)) return found;
  }
  return nullptr;
}

void krf_NodeFeature::clearPaths() {
  for (krf_NodeFeature* node = this; node; node = node->lowerNode()) {
    node->path = krf_CHAIN_PATH;
    if (node->upperNode()) node->upperNode()->clearPaths();
  }
}

void krf_NodeFeature::insertNode(const krf_NodeFeature& node) {
  krt_require(!findNode(node.id));
  for (krf_NodeFeature* parent = this;;) {
    krt_require(parent->path == krf_UPPER_PATH || parent->path == krf_LOWER_PATH);
    kbs_ObjectRef& child = parent->path == krf_UPPER_PATH ? parent->upper_ : parent->lower_;
    if (!child) return void(child.setClone(node));
    parent = &child.as<krf_NodeFeature>();
  }
}

void krf_NodeFeature::assignChain(const krf_Stages& stages) {
  clear();
  for (int32_t stage = 0; stage < stages.count(); ++stage) {
    krf_NodeFeature node;
    node.id = stage;
    // insertNode descends only along upper and lower paths, so the chain is built with upper ones,
    // and clearPaths has to come after the last insertion.
    node.path = krf_UPPER_PATH;
    node.threshold = stages.threshold(stage);
    node.feature_.setClone(stages.feature(stage));
    if (stage == 0)
      *this = node;
    else
      insertNode(node);
  }
  // With no stages the node is left without a feature and scores 1.
  clearPaths();
}

krf_Feature& krf_NodeFeature::assign(const krf_Feature& other) {
  copy(other);
  return *this;
}

// Threshold, id and path stay. Without a feature the score doesn't depend on them, but findNode
// still finds the id.
void krf_NodeFeature::clear() {
  feature_.clear();
  upper_.clear();
  lower_.clear();
}

void krf_NodeFeature::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("feature ref =       ", feature_);
  io("threshold =         ", threshold);
  io("upper node ref = ", upper_);
  io("lower node ref = ", lower_);
  io("id =   ", id);
  io("path = ", path);
  // Reading an older version leaves both statistics as they were.
  if (version >= 101) {
    io("fpr = ", fpr);
    io("fnr = ", fnr);
  }
  // These are fatal for another class, so that evaluation doesn't have to ask.
  feature_.asOptional<krf_Feature>();
  upper_.asOptional<krf_NodeFeature>();
  lower_.asOptional<krf_NodeFeature>();
}

#include "graph/raw_graph.h"

#include <algorithm>

#include "kernel/runtime/object_class.h"

namespace {

template <class Pointers>
bool sameEdges(const Pointers& a, const Pointers& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](const kgp_EdgePtr& x, const kgp_EdgePtr& y) { return *x == *y; });
}

}  // namespace

kgp_RawGraph& kgp_RawGraph::operator=(const kgp_RawGraph& other) {
  if (this == &other) return *this;
  kgp_Graph::assign(other);
  if (rawEquals(other)) return *this;
  rawTag = other.rawTag;
  resetNodes(other.nodeCount());
  for (size_t i = 0; i < nodes_.size(); ++i) nodes_[i]->kgp_RawNode::operator=(*other.nodes_[i]);
  for (const kgp_EdgePtr& edge : other.edges_)
    edges_.push_back(krt_new<kgp_Edge>(edge->indexA, edge->indexB));
  updateEdgeRefs();
  return *this;
}

kgp_Graph& kgp_RawGraph::assign(const kgp_Graph& other) {
  copy(other);
  return *this;
}

bool kgp_RawGraph::operator==(const kbs_Object& other) const {
  const auto* graph = kbs_maybe<kgp_RawGraph>(&other);
  return graph && rawEquals(*graph);
}

bool kgp_RawGraph::rawEquals(const kgp_RawGraph& other) const {
  return rawTag == other.rawTag &&
         std::equal(
             nodes_.begin(), nodes_.end(), other.nodes_.begin(), other.nodes_.end(),
             [](const kgp_RawNodePtr& x, const kgp_RawNodePtr& y) { return x->equals(*y); }) &&
         sameEdges(edges_, other.edges_);
}

bool kgp_RawGraph::sameTopology(const kgp_RawGraph& other, kgp_NodeRefType type) const {
  krt_require(type == kgp_NODE_INDEX);
  return nodes_.size() == other.nodes_.size() && sameEdges(edges_, other.edges_);
}

void kgp_RawGraph::clear() {
  rawTag = kbs_String();
  resetNodes(0);
}

const kbs_ClassId& kgp_RawGraph::nodeClass() const { return kgp_RawNode::descriptor(); }

kgp_RawNode* kgp_RawGraph::addNode(size_t index) {
  kbs_Object* node = nodeClass().createObject();
  nodes_.insert(nodes_.begin() + ptrdiff_t(index), krt_adopt(&kbs_as<kgp_RawNode>(*node)));
  return nodes_[index].get();
}

void kgp_RawGraph::resetNodes(int32_t count) {
  nodes_.clear();
  edges_.clear();
  for (int32_t i = 0; i < count; ++i) addNode(nodes_.size());
}

kgp_RawNode* kgp_RawGraph::insertNode(int32_t index) {
  krt_require(index >= 0 && index <= nodeCount());
  for (const kgp_EdgePtr& edge : edges_) {
    if (index <= edge->indexA) ++edge->indexA;
    if (index <= edge->indexB) ++edge->indexB;
  }
  return addNode(size_t(index));
}

kgp_RawNode* kgp_RawGraph::appendNode() { return addNode(nodes_.size()); }

void kgp_RawGraph::resetEdges(int32_t count) {
  edges_.clear();
  for (int32_t i = 0; i < count; ++i) edges_.push_back(krt_new<kgp_Edge>());
}

int32_t kgp_RawGraph::addEdge(int32_t a, int32_t b) {
  const auto joinsBoth = [=](const kgp_EdgePtr& edge) {
    return (edge->indexA == a && edge->indexB == b) || (edge->indexA == b && edge->indexB == a);
  };
  const auto found = std::find_if(edges_.begin(), edges_.end(), joinsBoth);
  if (found != edges_.end()) return int32_t(found - edges_.begin());
  const kgp_EdgePtr edge = krt_new<kgp_Edge>(a, b);
  edge->nodeA = &node(a);
  edge->nodeB = &node(b);
  edges_.push_back(edge);
  return edgeCount() - 1;
}

void kgp_RawGraph::updateEdgeRefs() {
  for (const kgp_EdgePtr& edge : edges_) {
    edge->nodeA = &node(edge->indexA);
    edge->nodeB = &node(edge->indexB);
  }
}

KBS_CLASS(kgp_RawGraph, kgp_Graph);

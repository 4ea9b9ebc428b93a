#include <algorithm>

#include "graph/raw_graph.h"
#include "kernel/basic/heap_sort.h"
#include "kernel/runtime/messages.h"

kbs_IntArr kgp_RawGraph::idArr(kbs_Flags mask) const {
  kbs_IntArr ids;
  for (const kgp_RawNodePtr& node : nodes_)
    if (node->isIn(mask)) ids.append(node->id);
  return ids;
}

kbs_IntArr kgp_RawGraph::indexArr(kbs_Flags mask) const {
  kbs_IntArr indices;
  for (size_t i = 0; i < nodes_.size(); ++i)
    if (nodes_[i]->isIn(mask)) indices.append(int32_t(i));
  return indices;
}

int32_t kgp_RawGraph::indexOfId(int32_t id) const {
  const auto found = std::find_if(nodes_.begin(), nodes_.end(),
                                  [=](const kgp_RawNodePtr& node) { return node->id == id; });
  return found == nodes_.end() ? -1 : int32_t(found - nodes_.begin());
}

kbs_IntArr kgp_RawGraph::indexArrOfIds(const kbs_IntArr& ids) const {
  // The id above the index: of several nodes with one id the first is found.
  const auto key = [](int32_t id, size_t index) {
    return int64_t(id) * (1LL << 32) + int64_t(index);
  };
  std::vector<int64_t> keys;
  for (size_t i = 0; i < nodes_.size(); ++i)
    if (nodes_[i]->groupBitField.word != 0) keys.push_back(key(nodes_[i]->id, i));
  kbs_heapSort(keys.data(), int32_t(keys.size()), kbs_ASCENDING);

  kbs_IntArr indices(ids.size());
  for (int32_t k = 0; k < ids.size(); ++k) {
    const int64_t first = key(ids[k], 0);
    const auto found = std::lower_bound(keys.begin(), keys.end(), first);
    const bool exists = found != keys.end() && *found <= first + INT32_MAX;
    indices[k] = exists ? int32_t(*found - first) : -1;
  }
  return indices;
}

kgp_RawGraph& kgp_RawGraph::subGraph(const kgp_RawGraph& source, const kbs_IntArr& references,
                                     kgp_NodeRefType type, kbs_IntArr* indices) {
  if (type != kgp_NODE_INDEX && type != kgp_NODE_ID) {
    krt_warning(
        "kgp_RawGraph::subGraph( const kgp_RawGraph& graphA, const kbs_IntArr& refArrA, "
        "kgp_NodeRefType nodeRefA ): nodeRefA must be kgp_NODE_INDEX or kgp_NODE_ID");
    return *this;
  }
  if (&source == this) return subGraph(kgp_RawGraph(source), references, type, indices);

  kbs_IntArr sorted = references;
  sorted.sortAscending();
  std::vector<int32_t> chosen(sorted.begin(), std::unique(sorted.begin(), sorted.end()));
  if (type == kgp_NODE_ID) {
    const std::vector<int32_t> ids = std::move(chosen);
    chosen.clear();
    for (size_t i = 0; i < source.nodes_.size(); ++i)
      if (std::binary_search(ids.begin(), ids.end(), source.nodes_[i]->id))
        chosen.push_back(int32_t(i));
  }
  krt_require(chosen.empty() || (chosen.front() >= 0 && chosen.back() < source.nodeCount()));

  resetNodes(int32_t(chosen.size()));
  for (size_t i = 0; i < chosen.size(); ++i)
    nodes_[i]->kgp_RawNode::operator=(*source.nodes_[size_t(chosen[i])]);
  const auto position = [&](int32_t index) {  // -1 for a node that isn't chosen
    const auto found = std::lower_bound(chosen.begin(), chosen.end(), index);
    return found != chosen.end() && *found == index ? int32_t(found - chosen.begin()) : -1;
  };
  for (const kgp_EdgePtr& edge : source.edges_) {
    const int32_t a = position(edge->indexA);
    const int32_t b = position(edge->indexB);
    if (a >= 0 && b >= 0) edges_.push_back(krt_new<kgp_Edge>(a, b));
  }
  updateEdgeRefs();

  if (indices) {
    indices->setSize(int32_t(chosen.size()));
    std::copy(chosen.begin(), chosen.end(), indices->begin());
  }
  return *this;
}

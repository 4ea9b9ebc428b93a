// A connection of two nodes of a graph. The indices say which; the pointers follow them.
#pragma once

#include "graph/raw_node.h"

class kgp_Edge : public krt_RefCounted {
 public:
  kgp_Edge() = default;
  kgp_Edge(int32_t a, int32_t b) : indexA(a), indexB(b) {}

  kgp_RawNodePtr nodeA;
  kgp_RawNodePtr nodeB;
  int32_t indexA = 0;
  int32_t indexB = 0;

  kgp_Edge& operator=(const kgp_Edge& other);  // takes the indices and drops the pointers
  bool operator==(const kgp_Edge& other) const {
    return indexA == other.indexA && indexB == other.indexB;
  }
  static const kbs_ClassId& descriptor();
  virtual const kbs_ClassId& classId() const { return descriptor(); }
  virtual ksm_OutStream& write(ksm_OutStream& out) const;
  virtual ksm_InStream& read(ksm_InStream& in);
};

using kgp_EdgePtr = krt_TmplPtr<kgp_Edge>;

/*
 * Supplies the defaults of the graph interface. The paint calls that take a vector or a box unpack
 * it and forward to the integer forms, so a graph that can be drawn needs to override only those.
 */
#include "graph/graph.h"

#include "kernel/runtime/object_class.h"
#include "tensor/rect.h"

void kgp_Graph::clear() { krt_fatal(); }

kgp_Graph& kgp_Graph::assign(const kgp_Graph& other) {
  linkedObj = other.linkedObj;
  return *this;
}

void kgp_Graph::paint(const kgr_Graphics&, int32_t, int32_t) const { krt_fatal(); }
void kgp_Graph::paint(const kgr_Graphics& target, const kts_Int2DVec& offset) const {
  paint(target, offset.x, offset.y);
}
void kgp_Graph::paint(const kgr_Graphics&, int32_t, int32_t, int32_t, int32_t) const { krt_fatal(); }
void kgp_Graph::paint(const kgr_Graphics& target, const kts_IntRect& box) const {
  paint(target, box.vecMin.x, box.vecMin.y, box.width(), box.height());
}

KBS_ABSTRACT_CLASS(kgp_Graph, kbs_Object);

// The distance that two landmarks shall have: it sets the scale of a face.
#pragma once

#include "graph/spatial_graph.h"

class qde_RefDistance : public kbs_ObjectImpl<qde_RefDistance, kbs_Object> {
 public:
  qde_RefDistance() = default;
  qde_RefDistance(int32_t id1A, int32_t id2A, float valueA) : id1(id1A), id2(id2A), value(valueA) {}

  int32_t id1 = 0;
  int32_t id2 = 1;
  float value = 0;  // pixels

  void set(int32_t id1A, int32_t id2A, float valueA) { *this = {id1A, id2A, valueA}; }
  // The distance that they have in a graph, in space; -1 when one is missing.
  float compute(const kgp_SpatialGraph& graph) const;

  void fields(kbs_FieldIo& io);
  // As a field of another class. Its old forms held only the value, for the nodes 0 and 1.
  void field(kbs_FieldIo& io, const char* label, bool oldForm);
};

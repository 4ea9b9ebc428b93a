// A landmark with its position.
#pragma once

#include "graph/raw_node.h"
#include "tensor/float3d_vec.h"

class kgp_SpatialNode : public kbs_ObjectImpl<kgp_SpatialNode, kgp_RawNode> {
 public:
  kts_Float3DVec position;  // pixels, y downwards; z is a depth or a model coordinate

  bool equals(const kgp_SpatialNode& other) const {
    return kgp_RawNode::equals(other) && position == other.position;
  }
  kbs_Object& copy(const kbs_Object& other) override;  // a raw node leaves the position alone
  bool operator==(const kbs_Object& other) const override;
  void fields(kbs_FieldIo& io);
};

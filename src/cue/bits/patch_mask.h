// Which nodes of a reference graph carry a patch.
#pragma once

#include "graph/spatial_graph.h"

// The group mask for a "patch bit" of 0 to 31, or for -1, which takes every node. Others are fatal.
inline kbs_Flags qfh_patchMask(int32_t patchBit) {
  krt_require(patchBit >= -1 && patchBit <= 31);
  return patchBit == -1 ? kgp_ALL_NODES : 1u << patchBit;
}

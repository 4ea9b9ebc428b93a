// The landmarks of a pre-template, packed into offset words (coded_bytes.h) and run-length coded.
//
// The record begins with the number of nodes. Then come the principal matrix in 1/65536, all x, all
// y and all z in 1/256, the ids and the groups without bit 31: first the lowest byte of every
// value, then the second byte of every value, and so on, which makes long runs. Tags are not kept.
#pragma once

#include "graph/spatial_graph.h"
#include "kernel/basic/number_arrs.h"

inline constexpr int32_t qpt_MAX_NODES = 10000;  // Graphs of faces have about a hundred.

// Fatal for a graph with edges or with more nodes.
kbs_ByteArr qpt_encodeGraph(const kgp_SpatialGraph& graph);
kgp_SpatialGraph qpt_decodeGraph(const kbs_ByteArr& in);  // fatal for a malformed record

// Which landmarks to trust after each has been searched by itself. A node with a score of 0 or more
// counts as found. The other steps of such a search are in node_search.h.
#pragma once

#include "geometry/cluster2d.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"

// The indices of all found nodes, and at least of the better half, best first.
kbs_IntArr qde_bestHalf(const kbs_FloatArr& scores);
// The same where only a score above 0 counts as found.
kbs_IntArr qde_bestHalfAboveZero(const kbs_FloatArr& scores);

// The points with these indices, in that order.
kge_Cluster2D qde_selectPoints(const kge_Cluster2D& points, const kbs_IntArr& indices);

// (found nodes - 1 + their mean score) / all nodes, or 0 when none was found. The scores are added
// up in the order of the nodes, or in that of a ranking that holds every found node.
float qde_foundNodesConfidence(const kbs_FloatArr& scores);
float qde_foundNodesConfidence(const kbs_FloatArr& scores, const kbs_IntArr& ranking);

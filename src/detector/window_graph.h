// How the face finders put landmarks on a window. Unlike qde_placeRefGraph they turn them in the
// plane only, and both steps leave the principal matrix alone.
#pragma once

#include "graph/spatial_graph.h"

// From the window's own frame at scale 1 into the picture. `window` is its corner and its scale.
void qde_moveOntoWindow(kgp_SpatialGraph& graph, const kts_Float3DVec& window);

// Turns x and y of every node by an angle in radians.
void qde_turnInPlane(kgp_SpatialGraph& graph, float angle, const kts_Float2DVec& centre);

/*
 * Instantiates the members of the three-dimensional warp and registers its class.
 */
#include "geometry/rbf_map3d.h"

#include "geometry/rbf_map_impl.h"

template class kge_RBFMap<kge_RBFMap3D, kts_VectorMap3D, kge_Cluster3D, kts_Float3DAlt>;
KBS_CLASS(kge_RBFMap3D, kts_VectorMap3D);

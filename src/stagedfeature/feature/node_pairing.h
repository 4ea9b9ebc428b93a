// The staged landmark detectors pair left and right nodes as all others do.
#pragma once

#include "detector/node_pairing.h"

inline constexpr auto& qlf_pairLeftRightNodes = qde_pairLeftRightNodes;

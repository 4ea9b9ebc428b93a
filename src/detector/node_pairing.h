// Which landmarks change places when a face is mirrored.
#pragma once

#include "kernel/basic/int_assoc.h"

// Two ids for each pair of names that differ only by "Left" and "Right", the left one first.
// Fatal: a left node that belongs to another pair already, or whose name contains "####".
kbs_IntArr qde_pairLeftRightNodes(const kbs_IntAssoc& nodeIds);

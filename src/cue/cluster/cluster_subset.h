// Picks the members that represent a cluster best: first the one most alike to all others, then
// each time the one that is as alike to those chosen before as the rest is on average.
#pragma once

#include <cstdint>

class kbs_IntArr;
class kbs_ObjectArr;
class kvc_Relator;

// Gives their positions in the order of the choice; returns how many.
int32_t qfr_selectSubSet(const kbs_ObjectArr& cues, const kvc_Relator& relator, int32_t count,
                         kbs_IntArr& indices);

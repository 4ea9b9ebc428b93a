// Picks the members that represent a cluster best. The first is the one most similar to all others.
// Each further one is the candidate whose best score with those already chosen is closest to the
// mean of these scores.
#pragma once

#include <cstdint>

class kbs_IntArr;
class kbs_ObjectArr;
class kvc_Relator;

// Gives their positions in the order of the choice; returns how many.
int32_t qfr_selectSubSet(const kbs_ObjectArr& cues, const kvc_Relator& relator, int32_t count,
                         kbs_IntArr& indices);

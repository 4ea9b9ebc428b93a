// Lets clusters grow: again and again the template that is most alike to one with a label takes
// over that label.
#pragma once

#include "cue/cluster/picture_groups.h"
#include "cue/cluster/similarity_graph.h"
#include "kernel/basic/int_arr.h"

// Labels are -1 or below the number of templates.
void qfr_growClusters(const qfr_SimilarityGraph& graph, const qfr_PictureGroups& pictures,
                      float threshold, kbs_IntArr& labels);

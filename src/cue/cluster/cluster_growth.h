// Grows clusters greedily: the unlabelled template that is most similar to a labelled one takes
// over its label, until no such score exceeds the threshold.
#pragma once

#include "cue/cluster/picture_groups.h"
#include "cue/cluster/similarity_graph.h"
#include "kernel/basic/int_arr.h"

// Labels are -1 or below the number of templates.
void qfr_growClusters(const qfr_SimilarityGraph& graph, const qfr_PictureGroups& pictures,
                      float threshold, kbs_IntArr& labels);

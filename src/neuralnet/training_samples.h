// Sets of training samples.
#pragma once

#include "kernel/basic/float_arr.h"

class knn_Net;

// Sample i of a kbs_FloatArrArr, a kts_FloatVecArr, or a kbs_ObjectList or kbs_ObjectArr of float
// arrays. Other sets, and an index outside, are fatal.
const kbs_FloatArr& knn_sampleVector(const kbs_Object& samples, int32_t i);

// The weights of the samples whose output lies on the other side of the threshold than their label.
float knn_weightedError(knn_Net& net, const kbs_Object& samples, const kbs_FloatArr& labels,
                        const kbs_FloatArr& weights, float threshold);

// What a perceptron makes of its weighted input.
#pragma once

#include "cue/logistic.h"

inline float knn_sigmoid(float x) { return kvc_logistic(x); }

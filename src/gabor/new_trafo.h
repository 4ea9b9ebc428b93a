// Creates the transform that turns a picture into an image of jets of a given class and bank.
#pragma once

#include "cue/cue.h"
#include "gabor/gabor_param.h"

class kvc_Trafo;

// `jetClass` is kgc_APhCue (with phases) or kgc_AbsCue (without).
krt_TmplPtr<kvc_Trafo> kgc_newTrafo(const kbs_ClassId& jetClass, const kgc_GaborParam& bank,
                                    kvc_TrafoKind kind);

// Which transform computes the images that a jet can be compared with.
#pragma once

#include "cue/cue.h"
#include "gabor/gabor_param.h"

class kvc_Trafo;

// For a class of jets, with or without phases.
krt_TmplPtr<kvc_Trafo> kgc_newTrafo(const kbs_ClassId& jetClass, const kgc_GaborParam& bank,
                                    kvc_TrafoKind kind);

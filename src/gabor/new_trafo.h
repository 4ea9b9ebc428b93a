// Which transform computes the images that a jet can be compared with.
#pragma once

#include "gabor/gabor_param.h"

class kvc_Trafo;

// For a class of jets, with or without phases. Kind 0: a jet image that keeps each kernel's
// responses as coarse as they may be; 1: one that keeps a jet for every pixel; 2: as 0, and between
// the pixels, too (jets without phases); others: one that computes its jets when asked.
krt_TmplPtr<kvc_Trafo> kgc_newTrafo(const kbs_ClassId& jetClass, const kgc_GaborParam& bank,
                                    int32_t kind);

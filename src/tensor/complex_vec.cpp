#include "tensor/complex_vec.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kts_ComplexVec, kbs_ComplexArr);
KBS_CLASS(kts_AbsPhaseVec, kbs_AbsPhaseArr);

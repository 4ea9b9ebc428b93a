#include "statistics/analysis_records.h"

#include "kernel/basic/exact_field.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kst_LDA, kbs_Object);
KBS_CLASS(kst_ICA, kbs_Object);

void kst_LDA::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("size arr =        ", sizeArr);
  io("avg =             ", avg);
  io("avg arr =         ", avgArr);
  io("sb mat =          ", sbMat);
  io("sw mat =          ", swMat);
  io("eigen value arr = ", eigenValueArr);
  io("eigen vector mat = ", eigenVectorMat);
}

void kst_ICA::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("number of basis retained = ", basisRetained);
  io("number of ICA =            ", componentCount);
  io("method =                   ", method);
  kbs_exactField(io, "maximum number of iterations per try = ", maxIterations);
  kbs_exactField(io, "maximum number of tries =  ", maxTries);
  kbs_exactField(io, "epsilon =\t\t\t\t\t", epsilon);
}

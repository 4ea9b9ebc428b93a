#include "statistics/analysis_records.h"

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

// A field whose label must stand in the text with all its blanks and tabs.
template <class Value>
static void exactField(kbs_FieldIo& io, const char* label, Value& value) {
  io.exactLabel(label);
  io.value(value);
  io.lineEnd();
}

void kst_ICA::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("number of basis retained = ", basisRetained);
  io("number of ICA =            ", componentCount);
  io("method =                   ", method);
  exactField(io, "maximum number of iterations per try = ", maxIterations);
  exactField(io, "maximum number of tries =  ", maxTries);
  exactField(io, "epsilon =\t\t\t\t\t", epsilon);
}

/*
 * Streams a sample's pixels, mean and inverse deviation in one fixed order.
 */
#include "patchfeature/feature/sample.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qpf_Sample, kbs_Object);

void qpf_Sample::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("data =    ", data);
  io("avg =     ", avg);
  io("inv dev = ", invDev);
}

/*
 * Stores and loads the four scan settings under text labels, one field after the other in a fixed
 * order.
 */
#include "rectfeature/feature/scan_param.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(krf_ScanParam, kbs_Object);

void krf_ScanParam::fields(kbs_FieldIo& io) {
  io.version(100);
  io("ref grid base =     ", refGridBase);
  io("min ref distance =  ", minRefDistance);
  io("max ref distance =  ", maxRefDistance);
  io("scale step factor = ", scaleStepFactor);
}

#include "kernel/basic/data_carrier.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kbs_DataCarrier, kbs_Object);

kbs_Flags kbs_DataCarrier::status() const {
  kbs_Flags status = status_;
  status.setBits(kbs_NOT_APPROVED, !(status.word & kbs_APPROVED));
  return status;
}

void kbs_DataCarrier::fields(kbs_FieldIo& io) { io("status = ", status_); }

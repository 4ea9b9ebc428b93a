// A stored grey patch together with its normalisation.
#pragma once

#include "kernel/basic/number_arrs.h"

class qpf_Sample : public kbs_ObjectImpl<qpf_Sample, kbs_Object> {
 public:
  kbs_ByteArr data;  // row by row, as wide as the patch of the feature that judges it
  float avg = 0;
  float invDev = 0;  // 0 for a flat patch

  void fields(kbs_FieldIo& io);
};

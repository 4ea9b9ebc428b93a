// The size of a detector's window. A text may give it in short, as "(24, 24)".
#pragma once

#include "kernel/runtime/object_impl.h"

class qsf_PatchSize : public kbs_Object {
 public:
  int32_t width = 0;
  int32_t height = 0;

 protected:
  bool readShortForm(ksm_InStream& in);  // false when the full form follows
};

class qcf_PatchSize : public kbs_ObjectImpl<qcf_PatchSize, qsf_PatchSize> {
 public:
  void fields(kbs_FieldIo& io);
  ksm_InStream& read(ksm_InStream& in) override;
};

class qlf_PatchSize : public kbs_ObjectImpl<qlf_PatchSize, qsf_PatchSize> {
 public:
  void fields(kbs_FieldIo& io);
  ksm_InStream& read(ksm_InStream& in) override;
};

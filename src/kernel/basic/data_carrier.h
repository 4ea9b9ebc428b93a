// The root of the records that processing modules pass along: a word of status flags.
#pragma once

#include "kernel/basic/flags.h"
#include "kernel/runtime/object_impl.h"

constexpr uint32_t kbs_APPROVED = 0x80000000;      // passed the last module that judged it
constexpr uint32_t kbs_NOT_APPROVED = 0x40000000;  // only reported, the inverse of the above

class kbs_DataCarrier : public kbs_ObjectImpl<kbs_DataCarrier, kbs_Object> {
 public:
  kbs_Flags status() const;
  virtual bool isApproved() const { return status_.word & kbs_APPROVED; }

  void fields(kbs_FieldIo& io);

 protected:
  kbs_Flags status_ = 0;
};

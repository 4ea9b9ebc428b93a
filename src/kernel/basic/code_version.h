// A version stamp that model files can carry.
#pragma once

#include "kernel/basic/string.h"
#include "kernel/runtime/object_impl.h"

class kbs_CodeVersion : public kbs_ObjectImpl<kbs_CodeVersion, kbs_Object> {
 public:
  int32_t major = 0;
  int32_t minor = 0;
  int32_t update = 0;
  int32_t build = 0;
  kbs_String tag;

  bool operator==(const kbs_Object& other) const override;
  void clear() override { tag = kbs_String(); }  // the numbers stay
  void fields(kbs_FieldIo& io);
};

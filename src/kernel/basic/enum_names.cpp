#include "kernel/basic/enum_names.h"

#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

const char* kbs_EnumNames::name(int32_t value) const {
  for (size_t i = 0; i < count_; ++i)
    if (rows_[i].value == value) return rows_[i].name;
  krt_fatal();
}

int32_t kbs_EnumNames::value(const char* name) const {
  for (size_t i = 0; i < count_; ++i)
    if (std::strcmp(rows_[i].name, name) == 0) return rows_[i].value;
  krt_fatal();
}

ksm_OutStream& kbs_EnumNames::write(ksm_OutStream& out, int32_t value) const {
  if (out.isText())
    out.writeText(name(value));
  else
    out.writeI32(value);
  return out;
}

ksm_InStream& kbs_EnumNames::read(ksm_InStream& in, int32_t& result) const {
  if (in.isText()) {
    krt_String word;
    word.readWord(in);
    result = value(word.c_str());
  } else {
    in.readI32(result);
  }
  return in;
}

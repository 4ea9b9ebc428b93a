#include "kernel/basic/flags.h"

#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

ksm_OutStream& kbs_Flags::write(ksm_OutStream& out) const {
  out.writeHex32(word);
  return out;
}

ksm_InStream& kbs_Flags::read(ksm_InStream& in) {
  in.readU32(word);
  return in;
}

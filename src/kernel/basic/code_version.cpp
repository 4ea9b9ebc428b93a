#include "kernel/basic/code_version.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kbs_CodeVersion, kbs_Object);

bool kbs_CodeVersion::operator==(const kbs_Object& other) const {
  const auto* version = kbs_maybe<kbs_CodeVersion>(&other);
  return version && major == version->major && minor == version->minor &&
         update == version->update && build == version->build && tag == version->tag;
}

void kbs_CodeVersion::fields(kbs_FieldIo& io) {
  io.valueVersion(100);
  io("major =  ", major);
  io("minor =  ", minor);
  io("update = ", update);
  io("build =  ", build);
  io("tag = ", tag);
}

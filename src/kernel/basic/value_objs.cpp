/*
 * Registers the number classes and defines the one copy that converts between them.
 */
#include "kernel/basic/value_objs.h"

#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kbs_BoolObj, kbs_Object);
KBS_CLASS(kbs_IntObj, kbs_Object);
KBS_CLASS(kbs_FloatObj, kbs_Object);
KBS_CLASS(kbs_DoubleObj, kbs_Object);
KBS_CLASS(kbs_Int64Obj, kbs_Object);

// An int widens without loss; whatever is neither integer class is taken as a float and cut toward
// zero, so 2.9 gives 2.
kbs_Object& kbs_Int64Obj::copy(const kbs_Object& other) {
  if (const auto* number = kbs_maybe<kbs_Int64Obj>(&other))
    value = number->value;
  else if (const auto* number = kbs_maybe<kbs_IntObj>(&other))
    value = number->value;
  else
    value = krt_toInt64(kbs_as<kbs_FloatObj>(other).value);
  return *this;
}

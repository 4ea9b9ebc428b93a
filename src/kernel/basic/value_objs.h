// One number as an object, so that it can stand in a container or a file of its own.
#pragma once

#include "kernel/basic/value_io.h"
#include "kernel/runtime/object_impl.h"

// Self is the derived class, which lets the shared code cast to it; T is the number it holds. A
// new kind of number needs a class here and its registration in the source file.
template <class Self, class T>
class kbs_ValueObj : public kbs_ObjectImpl<Self, kbs_Object> {
 public:
  kbs_ValueObj() = default;
  explicit kbs_ValueObj(T initial) : value(initial) {}

  T value = 0;

  // The base comparison has to come first, because the cast to Self relies on it. A NaN is unequal
  // even to itself.
  bool operator==(const kbs_Object& other) const override {
    return kbs_Object::operator==(other) && value == static_cast<const Self&>(other).value;
  }
  ksm_OutStream& write(ksm_OutStream& out) const override {  // text: "2.5 ", but "true"
    kbs_Object::write(out);
    kbs_writeValue(out, value);
    // Keeps neighbours apart in text: without the blank, 2.5 followed by 3 would read as 2.53.
    if (out.isText() && !std::is_same_v<T, bool>) out.writeText(" ");
    return out;
  }
  // Takes the parts in the order in which write puts them: what the base writes, then the value.
  ksm_InStream& read(ksm_InStream& in) override {
    kbs_Object::read(in);
    kbs_readValue(in, value);
    return in;
  }
};

class kbs_BoolObj : public kbs_ValueObj<kbs_BoolObj, bool> {
 public:
  using kbs_ValueObj::kbs_ValueObj;
};
class kbs_IntObj : public kbs_ValueObj<kbs_IntObj, int32_t> {
 public:
  using kbs_ValueObj::kbs_ValueObj;
};
class kbs_FloatObj : public kbs_ValueObj<kbs_FloatObj, float> {
 public:
  using kbs_ValueObj::kbs_ValueObj;
};
class kbs_DoubleObj : public kbs_ValueObj<kbs_DoubleObj, double> {
 public:
  using kbs_ValueObj::kbs_ValueObj;
};
class kbs_Int64Obj : public kbs_ValueObj<kbs_Int64Obj, int64_t> {
 public:
  using kbs_ValueObj::kbs_ValueObj;
  kbs_Object& copy(const kbs_Object& other) override;  // takes ints and floats too
};

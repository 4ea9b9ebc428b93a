// What every registered class repeats. A class derives from kbs_ObjectImpl<itself, its base>,
// lists its stream form in `void fields(kbs_FieldIo& io)` (field_io.h) if it has one, and names
// itself once in its source with KBS_CLASS or KBS_ABSTRACT_CLASS (object_class.h).
//
// From that follow: the descriptor; a copy that checks the other's class and then assigns
// (operator= of the class); write and read, which handle the base first, then the own fields. A
// class with an irregular form overrides write and read and has no `fields`.
#pragma once

#include "kernel/runtime/object.h"

class kbs_FieldIo;

template <class Self, class Base>
class kbs_ObjectImpl : public Base {
 public:
  using Base::Base;

  static const kbs_ClassId& descriptor();
  const kbs_ClassId& classId() const override;
  kbs_Object& copy(const kbs_Object& other) override;
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;
};

// The bodies of kbs_ObjectImpl. Only sources include this, each for its own classes.
#pragma once

#include <type_traits>

#include "kernel/basic/field_io.h"
#include "kernel/runtime/module_table.h"
#include "kernel/runtime/object_impl.h"

// True when T itself declares `fields`, not only a base of it.
template <class T>
constexpr bool kbs_hasOwnFields() {
  if constexpr (requires { &T::fields; })
    return std::is_same_v<decltype(&T::fields), void (T::*)(kbs_FieldIo&)>;
  else
    return false;
}

template <class Self, class Base>
const kbs_ClassId& kbs_ObjectImpl<Self, Base>::classId() const {
  return descriptor();
}

template <class Self, class Base>
kbs_Object& kbs_ObjectImpl<Self, Base>::copy(const kbs_Object& other) {
  Self& self = static_cast<Self&>(*this);
  const Self& source = kbs_as<Self>(other);
  if (&self != &source) self = source;
  return *this;
}

template <class Self, class Base>
ksm_OutStream& kbs_ObjectImpl<Self, Base>::write(ksm_OutStream& out) const {
  Base::write(out);
  if constexpr (kbs_hasOwnFields<Self>()) {
    kbs_FieldIo io(out, descriptor());
    const_cast<Self&>(static_cast<const Self&>(*this)).fields(io);  // writing changes nothing
  }
  return out;
}

template <class Self, class Base>
ksm_InStream& kbs_ObjectImpl<Self, Base>::read(ksm_InStream& in) {
  Base::read(in);
  if constexpr (kbs_hasOwnFields<Self>()) {
    kbs_FieldIo io(in, descriptor());
    static_cast<Self&>(*this).fields(io);
  }
  return in;
}

// The descriptor of a class that derives from `base` in C++. Casts go by the class table, so a row
// that names a base which the class doesn't have is fatal.
const kbs_ClassId& kbs_derivedClass(const char* className, const kbs_ClassId& base);

#define KBS_ABSTRACT_CLASS(Self, Base)                                                  \
  template <>                                                                           \
  const kbs_ClassId& kbs_ObjectImpl<Self, Base>::descriptor() {                         \
    static const kbs_ClassId& registered = kbs_derivedClass(#Self, Base::descriptor()); \
    return registered;                                                                  \
  }                                                                                     \
  template class kbs_ObjectImpl<Self, Base>

#define KBS_CLASS(Self, Base)      \
  KBS_ABSTRACT_CLASS(Self, Base);  \
  template <>                      \
  kbs_Object* kbs_create<Self>() { \
    return new Self;               \
  }                                \
  static_assert(!std::is_abstract_v<Self>)

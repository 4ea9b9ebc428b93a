// A reference that remembers its file: it is written back as the name and loads the object only
// when somebody asks for it.
#pragma once

#include "kernel/basic/file_link.h"

class kbs_ObjectFRef {
 public:
  kbs_ObjectFRef() = default;
  kbs_ObjectFRef(const kbs_ObjectFRef& other) { *this = other; }
  kbs_ObjectFRef(kbs_ObjectFRef&&) noexcept = default;
  kbs_ObjectFRef& operator=(const kbs_ObjectFRef& other);  // clones an object that is loaded
  kbs_ObjectFRef& operator=(kbs_ObjectFRef&&) noexcept = default;

  mutable kbs_FileLink link;  // loading on demand changes nothing that a caller could see

  kbs_Object* get() const { return link.loaded(); }  // null when there is none
  bool equals(const kbs_Object& other) const;
  kbs_Object* setClone(const kbs_Object& other);
  void clear() { link.clear(); }

  template <class T>
  T& as() const {
    kbs_Object* object = get();
    krt_require(object);
    return kbs_as<T>(*object);
  }
  template <class T>
  T* asOptional() const {
    kbs_Object* object = get();
    return object ? &kbs_as<T>(*object) : nullptr;
  }

  ksm_OutStream& write(ksm_OutStream& out) const;
  ksm_InStream& read(ksm_InStream& in);

  static const kbs_ClassId& descriptor();
};

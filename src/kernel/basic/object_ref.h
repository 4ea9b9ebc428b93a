// Holds one object, or none. Copying a reference clones the object; only the pointer inside shares.
#pragma once

#include "kernel/runtime/object.h"

class kbs_ObjectRef {
 public:
  kbs_ObjectRef() = default;
  kbs_ObjectRef(const kbs_ObjectRef& other) { *this = other; }
  kbs_ObjectRef(kbs_ObjectRef&& other) noexcept = default;
  explicit kbs_ObjectRef(const kbs_Object& other) { setClone(other); }
  explicit kbs_ObjectRef(const kbs_ClassId& objectClass) { create(objectClass); }
  kbs_ObjectRef& operator=(const kbs_ObjectRef& other);
  kbs_ObjectRef& operator=(kbs_ObjectRef&& other) noexcept = default;

  krt_TmplPtr<kbs_Object> object;

  explicit operator bool() const { return bool(object); }
  bool equals(const kbs_Object& other) const { return object && *object == other; }
  bool operator==(const kbs_ObjectRef& other) const;

  kbs_Object* setClone(const kbs_Object& other);
  kbs_Object* create(const kbs_ClassId& objectClass);  // fatal unless it is a kind of kbs_Object
  void clear() { object = nullptr; }
  // Both pass the call on to the held object, if there is one.
  void resolveRefs() {
    if (object) object->resolveRefs();
  }
  void releaseBuffers() {
    if (object) object->releaseBuffers();
  }

  // The held object as a T; fatal when there is none or it is of another class.
  template <class T>
  T& as() const {
    krt_require(bool(object));
    return kbs_as<T>(*object);
  }
  // The same, but null when nothing is held: for optional parts.
  template <class T>
  T* asOptional() const {
    return object ? &kbs_as<T>(*object) : nullptr;
  }
  kbs_Object* objectOfClass(const kbs_ClassId& objectClass) const;

  // Text: "kbs_ObjectRef to " and the object, or "NULL ". Reading also takes the bare object,
  // "NULL" alone, a file reference, and a file name in quotes, whose file is read at once.
  ksm_OutStream& write(ksm_OutStream& out) const;
  ksm_InStream& read(ksm_InStream& in);
  void readFromFile(const char* fileName);

  static const kbs_ClassId& descriptor();

 private:
  void loadQuotedFile(ksm_InStream& in);
};

// Reads one object given inline, of whatever class its header names, or a file reference.
krt_TmplPtr<kbs_Object> kbs_readObject(ksm_InStream& in);

// The root of every class that has an id, is shared by counted references and writes and reads
// itself. A new class derives through kbs_ObjectImpl (object_impl.h), which writes most of this.
#pragma once

#include "kernel/runtime/class_id.h"
#include "kernel/runtime/ref_counted.h"

class krt_String;
class kbs_String;

class kbs_Object : public krt_RefCounted {
 public:
  static const kbs_ClassId& descriptor();

  // Takes over the other's contents; fatal when its class has none for this one.
  virtual kbs_Object& copy(const kbs_Object& other);
  virtual bool operator==(const kbs_Object& other) const;  // here: the same class
  // While there is a !=, compilers don't also try == with its sides exchanged. It is deleted
  // because it would pass over the typed == that some classes have.
  bool operator!=(const kbs_Object& other) const = delete;
  virtual const kbs_ClassId& classId() const;
  virtual ksm_OutStream& write(ksm_OutStream& out) const;
  virtual ksm_InStream& read(ksm_InStream& in);
  // Like copy, but shares no part that copy would share.
  virtual kbs_Object& deepCopy(const kbs_Object& other);
  virtual void resolveRefs() {}  // loads the parts that were named by file
  virtual void clear() {}
  virtual void releaseBuffers() {}  // frees working memory beside the stored state
  virtual krt_TmplPtr<kbs_Object> clone() const;

  bool isKindOf(const kbs_ClassId& other) const { return classId().isKindOf(other); }

  void writeToFile(const krt_String& fileName, int32_t mode) const;
  void readFromFile(const krt_String& fileName);
  void writeToString(kbs_String& text) const;
  void readFromString(const kbs_String& text);
};

// The object as a T; fatal when it is none.
template <class T>
const T& kbs_as(const kbs_Object& object) {
  krt_require(object.isKindOf(T::descriptor()));
  return static_cast<const T&>(object);
}
template <class T>
T& kbs_as(kbs_Object& object) {
  krt_require(object.isKindOf(T::descriptor()));
  return static_cast<T&>(object);
}
// The object as a T, or null.
template <class T>
const T* kbs_maybe(const kbs_Object* object) {
  return object && object->isKindOf(T::descriptor()) ? static_cast<const T*>(object) : nullptr;
}
template <class T>
T* kbs_maybe(kbs_Object* object) {
  return object && object->isKindOf(T::descriptor()) ? static_cast<T*>(object) : nullptr;
}

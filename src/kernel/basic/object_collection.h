// What the containers of objects have in common: arrays, lists, lists of files, and sets keyed by
// id. An element may be empty; an empty element is a kind of nothing.
#pragma once

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/object_impl.h"

class kbs_ObjectCollection : public kbs_ObjectImpl<kbs_ObjectCollection, kbs_Object> {
 public:
  // Reach an element by its index; in a set by its id.
  virtual kbs_Object* element(int32_t i) = 0;  // null when it is empty
  virtual const kbs_Object* element(int32_t i) const = 0;
  virtual krt_TmplPtr<kbs_Object> elementPtr(int32_t i) const;  // shared
  virtual void setElement(int32_t i, const kbs_Object& other) = 0;
  virtual int32_t size() const = 0;
  // What `element` takes for the element at a position from 0 to size() - 1.
  virtual int32_t idAt(int32_t position) const { return position; }

  kbs_ClassId elementClass(int32_t i) const;  // the placeholder for an empty element
  int32_t countOfKind(const kbs_ClassId& objectClass) const;
  // The position of the (n+1)-th element of that kind; size() when there are not so many.
  int32_t indexOfKind(const kbs_ClassId& objectClass, int32_t n) const;
  virtual int32_t indexOf(const kbs_Object& object) const;  // fatal where not offered

  // Element i as a T; fatal when it is empty or of another class.
  template <class T>
  T& elementAs(int32_t i) {
    kbs_Object* object = element(i);
    krt_require(object);
    return kbs_as<T>(*object);
  }
  template <class T>
  const T& elementAs(int32_t i) const {
    const kbs_Object* object = element(i);
    krt_require(object);
    return kbs_as<T>(*object);
  }

  // Releases objects that can be read from their files again, in nested containers too.
  virtual void unload(int32_t i, bool recursive);
  void unloadAll(bool recursive);

  void resolveRefs() override;

 protected:
  // Equal as far as this container reaches; a longer other one may be equal, a shorter one not.
  bool sameElements(const kbs_ObjectCollection& other) const;
};

// How a container takes over the objects of another.
enum kbs_TransferMode : int32_t { kbs_CLONE = 0, kbs_SHARE = 1 };

// `to` takes element `id` of the container; any other mode leaves it alone.
void kbs_transfer(const kbs_ObjectCollection& from, int32_t id, int32_t mode, kbs_ObjectRef& to);
// `to` takes a new object of the same class that shares nothing with it.
void kbs_deepCopy(const kbs_Object* from, kbs_ObjectRef& to);

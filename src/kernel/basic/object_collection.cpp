/*
 * Implements for all containers what needs no knowledge of their storage. The loops run over
 * positions and turn each into an id with idAt before they ask for the element, so they work for
 * sets as well as for arrays. kbs_transfer and kbs_deepCopy are the steps with which containers
 * take over single elements.
 */
#include "kernel/basic/object_collection.h"

#include "kernel/runtime/nesting.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kbs_ObjectCollection, kbs_Object);

krt_TmplPtr<kbs_Object> kbs_ObjectCollection::elementPtr(int32_t i) const {
  return const_cast<kbs_Object*>(element(i));
}

kbs_ClassId kbs_ObjectCollection::elementClass(int32_t i) const {
  const kbs_Object* object = element(i);
  return object ? object->classId() : kbs_classById(0);
}

int32_t kbs_ObjectCollection::countOfKind(const kbs_ClassId& objectClass) const {
  int32_t count = 0;
  for (int32_t p = 0; p < size(); ++p) count += elementClass(idAt(p)).isKindOf(objectClass);
  return count;
}

// Only a match counts n down: for kinds X, Y, X and n = 1 the result is 2. It is a position, so in
// a set it has to go through idAt before element can take it.
int32_t kbs_ObjectCollection::indexOfKind(const kbs_ClassId& objectClass, int32_t n) const {
  for (int32_t p = 0; p < size(); ++p)
    if (elementClass(idAt(p)).isKindOf(objectClass) && n-- == 0) return p;
  return size();
}

int32_t kbs_ObjectCollection::indexOf(const kbs_Object&) const { krt_fatal(); }

void kbs_ObjectCollection::unload(int32_t i, bool recursive) {
  // Nothing is released at this level. The call only reaches into an element that is itself a
  // container, whose own unload decides.
  if (!recursive || !elementClass(i).isKindOf(kbs_ObjectCollection::descriptor())) return;
  elementAs<kbs_ObjectCollection>(i).unloadAll(true);
}

void kbs_ObjectCollection::unloadAll(bool recursive) {
  for (int32_t p = 0; p < size(); ++p) unload(idAt(p), recursive);
}

void kbs_ObjectCollection::resolveRefs() {
  for (int32_t p = 0; p < size(); ++p)
    if (kbs_Object* object = element(idAt(p))) object->resolveRefs();
}

bool kbs_ObjectCollection::sameElements(const kbs_ObjectCollection& other) const {
  // So 2 elements may equal the first 2 of 3, but not the other way round.
  if (other.size() < size()) return false;
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);  // as for copies below
  for (int32_t p = 0; p < size(); ++p) {
    const kbs_Object* a = element(idAt(p));
    const kbs_Object* b = other.element(other.idAt(p));
    // The same object, or two empty elements, are equal without a comparison; one empty element
    // against an object is not.
    if (a != b && !(a && b && *a == *b)) return false;
  }
  return true;
}

void kbs_transfer(const kbs_ObjectCollection& from, int32_t id, int32_t mode, kbs_ObjectRef& to) {
  if (mode == kbs_SHARE) {
    to.object = from.elementPtr(id);
  } else if (mode == kbs_CLONE) {
    const kbs_Object* object = from.element(id);
    // An empty element makes the target empty too.
    to.object = object ? object->clone() : nullptr;
  }
}

void kbs_deepCopy(const kbs_Object* from, kbs_ObjectRef& to) {
  // Lists of files load what they copy, and one may name itself.
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);
  if (from)
    to.create(from->classId())->deepCopy(*from);
  else
    to.clear();
}

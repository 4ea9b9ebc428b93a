/*
 * Fills, compares and streams an array of object references. Assigning and selecting go through
 * kbs_transfer, whose mode decides whether the objects are cloned or shared, while deepCopy makes
 * new ones. In a stream the array is its header, its size and then its elements, each written by
 * its own reference.
 */
#include "kernel/basic/object_arr.h"

#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_list.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kbs_ObjectArr, kbs_ObjectCollection);

void kbs_ObjectArr::createAll(const kbs_ClassId& objectClass) {
  for (kbs_ObjectRef& element : *this) element.create(objectClass);
}

void kbs_ObjectArr::assign(const kbs_ObjectCollection& other, int32_t mode) {
  if (this == &other) return;
  setSize(other.size());
  for (int32_t i = 0; i < size(); ++i) kbs_transfer(other, other.idAt(i), mode, elements_[i]);
}

void kbs_ObjectArr::select(const kbs_ObjectCollection& other, const kbs_IntArr& indices,
                           int32_t mode) {
  // Elements would be overwritten before they are read: indices 1, 0 on A, B would give B, B. A
  // second array that shares the objects serves as the source instead, and the mode is applied
  // from there.
  if (this == &other) {
    kbs_ObjectArr shared;
    shared.assign(other, kbs_SHARE);
    return select(shared, indices, mode);
  }
  setSize(indices.size());
  for (int32_t i = 0; i < size(); ++i) {
    // An index may occur twice; when sharing, both elements then hold the same object.
    krt_require(indices[i] >= 0 && indices[i] < other.size());
    kbs_transfer(other, other.idAt(indices[i]), mode, elements_[i]);
  }
}

kbs_ObjectRef& kbs_ObjectArr::appendEmpty() {
  elements_.setExactSize(false);
  // An empty reference is put in explicitly, because the place may still hold an object from
  // before the array was shortened.
  elements_.append(kbs_ObjectRef());
  return elements_[size() - 1];
}

void kbs_ObjectArr::setElement(int32_t i, const kbs_Object& other) {
  // This call checks the range of i for the whole method.
  kbs_Object* held = element(i);
  // An object of the same class is changed in place, so that who shares it sees the change.
  if (held && held->classId().id == other.classId().id)
    held->copy(other);
  else
    elements_[i].setClone(other);
}

kbs_Object& kbs_ObjectArr::copy(const kbs_Object& other) {
  if (const auto* array = kbs_maybe<kbs_ObjectArr>(&other))
    *this = *array;
  else
    assign(kbs_as<kbs_ObjectList>(other), kbs_CLONE);
  // An array is copied by its own assignment, a list by cloning its objects.
  return *this;
}

kbs_Object& kbs_ObjectArr::deepCopy(const kbs_Object& other) {
  const auto& array = kbs_as<kbs_ObjectArr>(other);
  if (this == &array) return *this;
  setSize(array.size());
  for (int32_t i = 0; i < size(); ++i) kbs_deepCopy(array.element(i), elements_[i]);
  return *this;
}

bool kbs_ObjectArr::operator==(const kbs_Object& other) const {
  const auto* array = kbs_maybe<kbs_ObjectArr>(&other);
  return array && sameElements(*array);
}

ksm_OutStream& kbs_ObjectArr::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  if (out.isText()) out.writeText("size = ");
  out.writeI32(size());
  if (out.isText()) out.writeText("\n");
  for (const kbs_ObjectRef& element : *this) {
    element.write(out);
    if (out.isText()) out.writeText("\n");
  }
  return out;
}

ksm_InStream& kbs_ObjectArr::read(ksm_InStream& in) {
  kbs_Object::read(in);
  if (in.isText()) in.expectKeyword("size =");
  const int32_t count = in.readCount(1);
  // Arrays inside one another could each ask for as many elements as there are bytes left. So the
  // array grows with what has been read.
  setSize(0);
  for (int32_t i = 0; i < count; ++i) {
    // For a count of 100 the size goes 8, 24, 56, 100. The doubling is done in 64 bits so that it
    // cannot overflow.
    if (i == size()) elements_.resize(int32_t(std::min<int64_t>(count, 2 * int64_t(i) + 8)));
    elements_[i].read(in);
  }
  return in;
}

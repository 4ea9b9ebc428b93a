/*
 * Keeps two parallel sequences in step: sorted ids and the objects that belong to them. A binary
 * search gives the place of an id or, if it is absent, the place where it belongs; access,
 * insertion and removal all start from that and confirm it with isAt. A change to one sequence
 * needs the same change at the same place in the other. Assignment shares the objects, while copy
 * and deepCopy make the set independent to different depths.
 */
#include "kernel/basic/object_set.h"

#include <vector>

#include "kernel/runtime/object_class.h"

KBS_CLASS(kbs_ObjectSet, kbs_ObjectCollection);

kbs_ObjectSet& kbs_ObjectSet::operator=(const kbs_ObjectSet& other) {
  if (this == &other) return *this;
  ids_ = other.ids_;
  elements_.setSize(other.size());
  // Assigning the inner pointer shares the object; assigning the whole kbs_ObjectRef would clone
  // it.
  for (int32_t i = 0; i < size(); ++i) elements_[i].object = other.elements_[i].object;
  return *this;
}

void kbs_ObjectSet::assignCloned(const kbs_ObjectSet& other) {
  if (this == &other) return;
  ids_ = other.ids_;
  elements_ = other.elements_;
}

// For an id above all others the position equals the size, so isAt checks the bound before it
// compares.
bool kbs_ObjectSet::contains(int32_t id) const { return isAt(position(id), id); }

kbs_ObjectRef& kbs_ObjectSet::ref(int32_t id) {
  const int32_t at = position(id);
  krt_require(isAt(at, id));
  return elements_[at];
}

const kbs_ObjectRef& kbs_ObjectSet::ref(int32_t id) const {
  return const_cast<kbs_ObjectSet*>(this)->ref(id);
}

kbs_ObjectRef& kbs_ObjectSet::insert(int32_t id) {
  const int32_t at = position(id);
  if (isAt(at, id)) return elements_[at];
  // The append only makes room; the ids from `at` on then move up by one and the new id fills the
  // gap. Inserting 4 into 2, 5, 9 gives at = 1, and the ids go from 2, 5, 9, 4 over 2, 5, 5, 9 to
  // 2, 4, 5, 9.
  ids_.append(id);
  std::copy_backward(ids_.begin() + at, ids_.end() - 1, ids_.end());
  ids_[at] = id;
  return elements_.insert(at);
}

kbs_ObjectRef& kbs_ObjectSet::insertNew(int32_t id) {
  krt_require(!contains(id));
  return insert(id);
}

kbs_Object* kbs_ObjectSet::set(int32_t id, const kbs_Object& other) {
  kbs_ObjectRef& element = insert(id);
  // An object of the other's class, or of one derived from it, is kept and takes the contents, so
  // pointers to it stay valid. Otherwise a clone replaces it.
  if (!element || !element.object->isKindOf(other.classId())) return element.setClone(other);
  element.object->copy(other);
  return element.object.get();
}

kbs_Object* kbs_ObjectSet::create(int32_t id, const kbs_ClassId& objectClass) {
  kbs_ObjectRef& element = insert(id);
  // An object that already fits is returned with its contents unchanged, not reset.
  if (!element || !element.object->isKindOf(objectClass)) element.create(objectClass);
  return element.object.get();
}

void kbs_ObjectSet::remove(int32_t id) {
  const int32_t at = position(id);
  // Removing an absent id does nothing.
  if (!isAt(at, id)) return;
  std::copy(ids_.begin() + at + 1, ids_.end(), ids_.begin() + at);
  ids_.resize(ids_.size() - 1);
  elements_.remove(at);
}

kbs_Object& kbs_ObjectSet::copy(const kbs_Object& other) {
  assignCloned(kbs_as<kbs_ObjectSet>(other));
  return *this;
}

kbs_Object& kbs_ObjectSet::deepCopy(const kbs_Object& other) {
  const auto& set = kbs_as<kbs_ObjectSet>(other);
  // Without this test the clear below would empty the source too.
  if (this == &set) return *this;
  clear();
  for (int32_t i = 0; i < set.size(); ++i)
    kbs_deepCopy(set.elements_[i].object.get(), elements_.append());
  ids_ = set.ids_;
  return *this;
}

bool kbs_ObjectSet::operator==(const kbs_Object& other) const {
  const auto* set = kbs_maybe<kbs_ObjectSet>(&other);
  // Equal ids imply equal sizes, so the elements are compared only between sets of the same
  // length.
  return set && ids_ == set->ids_ && sameElements(*set);
}

void kbs_ObjectSet::clear() {
  ids_.clear();
  elements_.clear();
}

ksm_OutStream& kbs_ObjectSet::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  if (!out.isText()) {
    ids_.write(out);
    // The count only repeats what the ids tell. read skips it under the same condition, so the two
    // tests must agree.
    if (out.mode != ksm_BINARY_4 && out.mode != ksm_BINARY_5) out.writeI32(size());
  }
  for (int32_t i = 0; i < size(); ++i) {
    if (out.isText()) {
      out.writeText("id = ");
      out.writeI32(ids_[i]);
      out.writeText("\n");
    }
    elements_[i].write(out);
    if (out.isText()) out.writeText("\n");
  }
  if (out.isText()) out.writeText("end_of_list\n");
  return out;
}

// The ids may come in any order.
ksm_InStream& kbs_ObjectSet::read(ksm_InStream& in) {
  clear();
  kbs_Object::read(in);
  kbs_IntArr ids;
  std::vector<kbs_ObjectRef> elements;
  if (in.isText()) {
    while (!in.acceptKeyword("end_of_list")) {
      // Text may end without end_of_list once an id has been read; before that the keyword for an
      // id is still required.
      if (in.eof() && ids.size() > 0) break;
      int32_t id;
      in.expectKeyword("id =");
      in.readI32(id);
      ids.append(id);
      elements.emplace_back().read(in);
    }
  } else {
    ids.read(in);
    if (in.mode != ksm_BINARY_4 && in.mode != ksm_BINARY_5) {
      int32_t unused;  // the ids decide how many elements there are
      in.readI32(unused);
    }
    for (int32_t i = 0; i < ids.size(); ++i) elements.emplace_back().read(in);
  }

  // Sorts the ids and gives the former index of each. Ids 7, 3, 5 become 3, 5, 7 with the order 1,
  // 2, 0, so elements[1] is moved to the front.
  const kbs_IntArr order = ids.sortIndexed(ids, kbs_ASCENDING);
  for (int32_t i = 0; i < order.size(); ++i) {
    // The strict comparison makes a repeated id fatal.
    krt_require(i == 0 || ids[i - 1] < ids[i]);
    ids_.append(ids[i]);
    elements_.append(std::move(elements[size_t(order[i])]));
  }
  return in;
}

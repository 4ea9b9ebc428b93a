// Objects under 32-bit ids, one for each id, in ascending order of the ids. `element` and its kin
// take an id here.
#pragma once

#include "kernel/basic/int_arr.h"
#include "kernel/basic/node_list.h"
#include "kernel/basic/object_collection.h"

class kbs_ObjectSet : public kbs_ObjectImpl<kbs_ObjectSet, kbs_ObjectCollection> {
 public:
  kbs_ObjectSet() = default;
  explicit kbs_ObjectSet(const kbs_Object& other) { copy(other); }
  // Shares the other set's objects; copy clones them.
  kbs_ObjectSet& operator=(const kbs_ObjectSet& other);
  void assignCloned(const kbs_ObjectSet& other);

  const kbs_IntArr& ids() const { return ids_; }
  bool contains(int32_t id) const;
  kbs_ObjectRef& ref(int32_t id);  // fatal when the id is absent
  const kbs_ObjectRef& ref(int32_t id) const;
  kbs_ObjectRef& insert(int32_t id);     // the element, made empty when the id is new
  kbs_ObjectRef& insertNew(int32_t id);  // fatal when the id is present
  // Stores the contents of an object: into the one that is there when that can take them.
  kbs_Object* set(int32_t id, const kbs_Object& other);
  // The object there when it is of that kind, else a new one in its place.
  kbs_Object* create(int32_t id, const kbs_ClassId& objectClass);
  void remove(int32_t id);

  kbs_Object* element(int32_t id) override { return ref(id).object.get(); }
  const kbs_Object* element(int32_t id) const override { return ref(id).object.get(); }
  void setElement(int32_t id, const kbs_Object& other) override { ref(id).setClone(other); }
  int32_t size() const override { return elements_.size(); }
  int32_t idAt(int32_t position) const override { return ids_[position]; }

  kbs_Object& copy(const kbs_Object& other) override;
  kbs_Object& deepCopy(const kbs_Object& other) override;
  bool operator==(const kbs_Object& other) const override;
  void clear() override;
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 private:
  int32_t position(int32_t id) const { return kbs_searchSorted(id, ids_); }
  bool isAt(int32_t position, int32_t id) const {
    return position < ids_.size() && ids_[position] == id;
  }

  kbs_IntArr ids_;
  kbs_NodeList<kbs_ObjectRef> elements_;  // element k belongs to ids_[k]
};

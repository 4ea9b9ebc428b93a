// The indexed container of objects.
#pragma once

#include "kernel/basic/object_collection.h"
#include "kernel/basic/tmpl_arr.h"

class kbs_IntArr;

class kbs_ObjectArr : public kbs_ObjectImpl<kbs_ObjectArr, kbs_ObjectCollection> {
 public:
  kbs_ObjectArr() = default;
  explicit kbs_ObjectArr(const kbs_Object& other) { copy(other); }

  // Elements beyond a smaller size keep their objects until the place is needed: who shortens an
  // array for a while finds them again. Who wants empty elements calls clear first.
  void setSize(int32_t size) { elements_.setSize(size); }
  void setExactSize(bool exact) { elements_.setExactSize(exact); }
  kbs_ObjectRef& operator[](int32_t i) { return elements_[i]; }
  const kbs_ObjectRef& operator[](int32_t i) const { return elements_[i]; }
  kbs_ObjectRef* begin() { return elements_.begin(); }
  kbs_ObjectRef* end() { return elements_.end(); }
  const kbs_ObjectRef* begin() const { return elements_.begin(); }
  const kbs_ObjectRef* end() const { return elements_.end(); }

  void createAll(const kbs_ClassId& objectClass);  // a new object in every element
  void assign(const kbs_ObjectCollection& other, int32_t mode);
  void select(const kbs_ObjectCollection& other, const kbs_IntArr& indices, int32_t mode);
  kbs_ObjectRef& appendEmpty();

  kbs_Object* element(int32_t i) override { return at(i).object.get(); }
  const kbs_Object* element(int32_t i) const override { return at(i).object.get(); }
  void setElement(int32_t i, const kbs_Object& other) override;
  int32_t size() const override { return elements_.size(); }

  kbs_Object& copy(const kbs_Object& other) override;  // an array or a list
  kbs_Object& deepCopy(const kbs_Object& other) override;
  bool operator==(const kbs_Object& other) const override;
  void clear() override { elements_.clearArr(); }
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 private:
  const kbs_ObjectRef& at(int32_t i) const {
    krt_require(i >= 0 && i < elements_.size());
    return elements_[i];
  }

  krt_TmplArr<kbs_ObjectRef> elements_;
};

// Sequences of objects: a list, and a list whose elements may stand for files.
#pragma once

#include "kernel/basic/node_list.h"
#include "kernel/basic/object_arr.h"
#include "kernel/basic/object_fref.h"

class kbs_StringList;

class kbs_ObjectList : public kbs_ObjectImpl<kbs_ObjectList, kbs_ObjectCollection> {
 public:
  kbs_ObjectList() = default;
  explicit kbs_ObjectList(const kbs_Object& other) { copy(other); }

  kbs_ObjectRef& operator[](int32_t i) { return elements_[i]; }
  const kbs_ObjectRef& operator[](int32_t i) const { return elements_[i]; }
  kbs_ObjectRef& appendEmpty() { return elements_.append(); }
  void remove(int32_t i) { elements_.remove(i); }
  void assign(const kbs_ObjectCollection& other, int32_t mode);

  kbs_Object* element(int32_t i) override { return at(i).object.get(); }
  const kbs_Object* element(int32_t i) const override { return at(i).object.get(); }
  void setElement(int32_t i, const kbs_Object& other) override;  // changes the object in place
  int32_t size() const override { return elements_.size(); }
  int32_t indexOf(const kbs_Object& object) const override;  // that very object, or size()

  // Takes an array, a list, a list of files, or the names of files.
  kbs_Object& copy(const kbs_Object& other) override { return copy(other, kbs_CLONE); }
  kbs_Object& copy(const kbs_Object& other, int32_t mode);
  kbs_Object& deepCopy(const kbs_Object& other) override;
  bool operator==(const kbs_Object& other) const override;
  void clear() override { elements_.clear(); }
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 private:
  const kbs_ObjectRef& at(int32_t i) const {
    krt_require(i >= 0 && i < elements_.size());
    return elements_[i];
  }

  kbs_NodeList<kbs_ObjectRef> elements_;
};

// An element with a file name loads its object when somebody asks for it and can release it again.
class kbs_ObjectFList : public kbs_ObjectImpl<kbs_ObjectFList, kbs_ObjectCollection> {
 public:
  kbs_ObjectFList() = default;
  explicit kbs_ObjectFList(const kbs_Object& other) { copy(other); }

  kbs_ObjectFRef& operator[](int32_t i) { return elements_[i]; }
  const kbs_ObjectFRef& operator[](int32_t i) const { return elements_[i]; }
  void setFileNames(const kbs_StringList& names);

  kbs_Object* element(int32_t i) override { return at(i).get(); }
  const kbs_Object* element(int32_t i) const override { return at(i).get(); }
  krt_TmplPtr<kbs_Object> elementPtr(int32_t i) const override;  // the list doesn't keep it loaded
  void setElement(int32_t i, const kbs_Object& other) override;
  int32_t size() const override { return elements_.size(); }
  void unload(int32_t i, bool recursive) override;

  // Takes a list of files, a list, or the names of files.
  kbs_Object& copy(const kbs_Object& other) override { return copy(other, kbs_CLONE); }
  kbs_Object& copy(const kbs_Object& other, int32_t mode);
  kbs_Object& deepCopy(const kbs_Object& other) override;
  bool operator==(const kbs_Object& other) const override;
  void resolveRefs() override;  // loads everything and forgets the names
  void clear() override { elements_.clear(); }
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 private:
  const kbs_ObjectFRef& at(int32_t i) const {
    krt_require(i >= 0 && i < elements_.size());
    return elements_[i];
  }

  kbs_NodeList<kbs_ObjectFRef> elements_;
};

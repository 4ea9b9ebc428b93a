// A dictionary of names and integer ids, sorted by name; equal names and ids are allowed.
#pragma once

#include "kernel/basic/int_arr.h"
#include "kernel/basic/node_list.h"
#include "kernel/basic/string.h"

class kbs_IntAssoc : public kbs_ObjectImpl<kbs_IntAssoc, kbs_Object> {
 public:
  int32_t size() const { return names_.size(); }
  const kbs_String& name(int32_t i) const { return names_[i]; }
  int32_t id(int32_t i) const { return ids_[i]; }
  const kbs_IntArr& idOrder() const { return idOrder_; }  // indices by ascending id

  bool find(const krt_String& name, int32_t& id) const;  // the last of equal names
  void add(const krt_String& name, int32_t id);

  void clear() override;
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 private:
  int32_t position(const krt_String& name) const;
  void addAll(const std::vector<kbs_String>& names, const kbs_IntArr& ids);  // while empty

  kbs_NodeList<kbs_String> names_;
  kbs_IntArr ids_;
  kbs_IntArr idOrder_;
};

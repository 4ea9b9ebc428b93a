// Objects that a module list offers to its modules by name, such as a large table.
#pragma once

#include "kernel/basic/object_list.h"

class kpi_SharedItem : public kbs_ObjectImpl<kpi_SharedItem, kbs_Object> {
 public:
  kbs_String name;
  kbs_String maintenanceName;  // kept for people
  kbs_ObjectRef sharedRef;

  bool operator==(const kbs_Object& other) const override;
  void resolveRefs() override;
  void clear() override;

  void fields(kbs_FieldIo& io);
};

class kpi_SharedItemManager : public kbs_ObjectImpl<kpi_SharedItemManager, kbs_Object> {
 public:
  kbs_ObjectList items;  // of kpi_SharedItem; a copy of the manager has clones of them

  int32_t indexOf(const kbs_String& name) const;  // the first of that name, or -1

  bool operator==(const kbs_Object& other) const override;
  void resolveRefs() override { items.resolveRefs(); }
  void clear() override { items.clear(); }

  void fields(kbs_FieldIo& io);
};

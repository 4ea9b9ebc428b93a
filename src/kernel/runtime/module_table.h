// The class table of a module: one row a class. Everything else about a module's registration
// and its factory follows from the rows.
#pragma once

#include <cstddef>
#include <cstdint>

#include "kernel/runtime/module_registry.h"

// Makes a new T with count 1. KBS_CLASS defines it beside the class, so a table needs no more
// than a declaration of T. A class that is missing fails at the link.
template <class T>
kbs_Object* kbs_create();

struct kbs_ClassRow {
  uint32_t id;
  const char* name;
  const char* baseName;
  kbs_Object* (*create)();  // null: never created by id
};

#define KBS_ROW(id, Class, Base) \
  kbs_ClassRow { id, #Class, #Base, &kbs_create<class Class> }
// An interface, a plain value or a reserved id: it has a name, but the factory doesn't make it.
#define KBS_NAME_ROW(id, Class, Base) \
  kbs_ClassRow { id, #Class, #Base, nullptr }

class kbs_ModuleTable {
 public:
  template <size_t N>
  constexpr kbs_ModuleTable(const kbs_ClassRow (&rows)[N], kbs_ClassId (&descriptors)[N])
      : rows_(rows), descriptors_(descriptors), count_(N) {}

  void registerModule(kbs_Factory factory);    // the first call counts
  kbs_Object* create(uint32_t classId) const;  // fatal for an id the module cannot create

 private:
  const kbs_ClassRow* rows_;
  kbs_ClassId* descriptors_;
  int32_t count_;
  bool registered_ = false;
};

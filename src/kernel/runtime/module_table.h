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
  // The ids must count up by one from the module's first id, which ends in 0x000. Declare the table
  // constinit, and the compiler refuses any others.
  template <size_t N>
  constexpr kbs_ModuleTable(const kbs_ClassRow (&rows)[N], kbs_ClassId (&descriptors)[N])
      : rows_(rows), descriptors_(descriptors), count_(N) {
    const uint32_t firstId = rows[0].id & ~0xfffu;
    for (uint32_t i = 0; i < N; ++i) {
      const uint32_t index = rows[i].id - firstId;
      if (index < i) classIdIsRepeated();
      if (index > i) classIdsHaveGapOrAreOutOfOrder();
    }
  }

  void registerModule(kbs_Factory factory);    // the first call counts
  kbs_Object* create(uint32_t classId) const;  // fatal for an id the module cannot create

 private:
  // These are never defined. The compiler cannot evaluate a call, and its error shows the name.
  static void classIdIsRepeated();
  static void classIdsHaveGapOrAreOutOfOrder();

  const kbs_ClassRow* rows_;
  kbs_ClassId* descriptors_;
  int32_t count_;
  bool registered_ = false;
};

#include "kernel/runtime/module_table.h"

#include "kernel/runtime/object_class.h"

void kbs_ModuleTable::registerModule(kbs_Factory factory) {
  if (registered_) return;
  registered_ = true;
  for (int32_t i = 0; i < count_; ++i) {
    descriptors_[i].registerClass(rows_[i].id, rows_[i].name, rows_[i].baseName);
    descriptors_[i].creatable = rows_[i].create != nullptr;
  }
  const uint32_t moduleId = rows_[0].id >> 12;
  const auto registry =
      moduleId >> 10 == 0 ? kbs_registerKernelModule : qbs_registerPerceptionModule;
  registry(moduleId, descriptors_, count_, factory);
}

kbs_Object* kbs_ModuleTable::create(uint32_t classId) const {
  const uint32_t index = classId - rows_[0].id;
  krt_require(index < uint32_t(count_) && rows_[index].create);
  return rows_[index].create();
}

const kbs_ClassId& kbs_derivedClass(const char* className, const kbs_ClassId& base) {
  const kbs_ClassId& derived = kbs_classByName(className);
  krt_require(!derived.base || base.isKindOf(*derived.base));
  return derived;
}

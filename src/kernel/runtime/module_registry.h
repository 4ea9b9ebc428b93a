// Families and modules: the two upper levels of a class id.
#pragma once

#include <cstdint>

#include "kernel/runtime/class_id.h"

class kbs_FamilyId;

using kbs_Factory = kbs_Object* (*)(uint32_t classId);

class kbs_ModuleId {
 public:
  constexpr kbs_ModuleId(uint32_t moduleId, const char* moduleName, const char* moduleCode)
      : id(moduleId), name(moduleName), code(moduleCode) {}

  uint32_t id;  // family index * 1024 + module index
  const char* name;
  const char* code;  // second and third letter of the module's class names
  int32_t classCount = 0;
  kbs_ClassId* classes = nullptr;
  kbs_Factory factory = nullptr;
  const kbs_FamilyId* family = nullptr;

  void setClasses(int32_t count, kbs_ClassId* table, kbs_Factory moduleFactory,
                  const kbs_FamilyId& owner);
};

class kbs_FamilyId {
 public:
  constexpr kbs_FamilyId(uint32_t familyId, const char* familyName, const char* familyLetter)
      : id(familyId), name(familyName), letter(familyLetter) {}

  uint32_t id;
  const char* name;
  const char* letter;  // first letter of the family's class names
  int32_t moduleCount = 0;
  kbs_ModuleId* modules = nullptr;

  static void setModules(int32_t familyIndex, kbs_ModuleId* table, int32_t count);
};

const kbs_FamilyId& kbs_familyByIndex(int32_t familyIndex);

// Called once by the init function of each module.
void kbs_registerKernelModule(uint32_t moduleId, kbs_ClassId* table, int32_t count,
                              kbs_Factory factory);
void qbs_registerPerceptionModule(uint32_t moduleId, kbs_ClassId* table, int32_t count,
                                  kbs_Factory factory);

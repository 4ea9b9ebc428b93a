// The record of one registered class: its id, its name, its base. An id is
// family << 22 | module << 12 | index; index 0 of every module is its placeholder.
#pragma once

#include <cstdint>

#include "kernel/runtime/fatal.h"

class kbs_ModuleId;
class kbs_Object;
class ksm_InStream;
class ksm_OutStream;

class kbs_ClassId {
 public:
  constexpr kbs_ClassId() = default;
  explicit kbs_ClassId(uint32_t classId);      // fatal for an id outside the registry
  explicit kbs_ClassId(const char* className);  // fatal for an unknown name

  uint32_t id = 0;
  const char* name = nullptr;
  const char* baseName = nullptr;
  const kbs_ClassId* base = nullptr;
  const kbs_ModuleId* module = nullptr;  // null until the module is initialised
  bool creatable = false;                // createObject makes one

  // This class or one it derives from.
  bool isKindOf(uint32_t classId) const {
    for (const kbs_ClassId* c = this; c; c = c->base)
      if (c->id == classId) return true;
    return false;
  }
  bool isKindOf(const kbs_ClassId& other) const { return isKindOf(other.id); }

  kbs_Object* createObject() const;  // a new object, count 1

  // The header that stands before every object in a stream: the name and a blank in text; a 0,
  // the mode and the id in binary.
  ksm_OutStream& writeHeader(ksm_OutStream& out) const;
  ksm_InStream& readHeader(ksm_InStream& in);
  // The class whose header comes next, or the placeholder; the header stays in the stream.
  static kbs_ClassId peek(ksm_InStream& in);

  void registerClass(uint32_t classId, const char* className, const char* baseClassName);
  void resolveBase(const kbs_ModuleId& owner);
};

// Lookups among the modules that have been initialised. What isn't there is fatal.
const kbs_ClassId& kbs_classByIndex(int32_t family, int32_t module, int32_t index);
const kbs_ClassId& kbs_classById(uint32_t classId);
const kbs_ClassId& kbs_classByName(const char* className);

// The questions that have no fatal answer. Placeholders count as no class.
bool kbs_isClassId(uint32_t classId);
bool kbs_isClassName(const char* className, uint32_t* classId = nullptr);

// A version number times 100. In text "name version = 1.05" and a line end, or the number alone.
ksm_OutStream& kbs_writeVersion(ksm_OutStream& out, const kbs_ClassId& descriptor, int32_t version,
                                bool omitName = false);
int32_t kbs_readVersion(ksm_InStream& in, const kbs_ClassId& descriptor, int32_t highest,
                        bool omitName = false);

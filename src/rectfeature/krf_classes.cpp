/*
 * Lists the classes of the module with their ids and bases, and registers that table so that
 * objects can be created from a class id.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

// krf_StoredPatch has no row, so krf_TreeFeature names krf_ScanFeature as its base here.
static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x1f000, krf_NoClass, krf_NoClass),
    KBS_NAME_ROW(0x1f001, krf_Feature, kbs_Object),
    KBS_NAME_ROW(0x1f002, krf_ScanFeature, krf_Feature),
    KBS_ROW(0x1f003, krf_CascadeFeature, krf_ScanFeature),
    KBS_ROW(0x1f004, krf_ScanParam, kbs_Object),
    KBS_ROW(0x1f005, krf_LocalCascadeFeature, krf_Feature),
    KBS_NAME_ROW(0x1f006, krf_NoClass, krf_NoClass),
    KBS_ROW(0x1f007, krf_DbfCentipede, krf_Feature),
    KBS_ROW(0x1f008, krf_SlantDetector, krf_Feature),
    KBS_ROW(0x1f009, krf_DbfSet, krf_Feature),
    KBS_ROW(0x1f00a, krf_LocalFeatureSet, kbs_Object),
    KBS_ROW(0x1f00b, krf_NodeFeature, krf_Feature),
    KBS_ROW(0x1f00c, krf_TreeFeature, krf_ScanFeature),
    KBS_ROW(0x1f00d, krf_LocalTreeFeature, krf_Feature),
};
// Constant initialisation has both ready before any dynamic initialiser runs.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* krf_createObject(uint32_t classId) { return table.create(classId); }

void krf_registerModule() { table.registerModule(krf_createObject); }

void krf_initModule() {
  static bool started = false;
  // The flag goes up before the work, so a repeated call returns at once, even one made from
  // within the calls below.
  if (std::exchange(started, true)) return;
  kim_initModule();
  kge_initModule();
  krf_registerModule();
}

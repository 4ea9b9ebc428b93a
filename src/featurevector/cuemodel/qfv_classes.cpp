/*
 * Lists the classes of this module under their numbers and gives the runtime a function that
 * creates an object from such a number. The table is initialised statically, so it is ready before
 * any dynamic initialiser runs. qfv_initModule is the entry: it starts the qfr module first and
 * then registers this one.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x428000, qfv_NoClass, qfv_NoClass),
    KBS_ROW(0x428001, qfv_CueInfo, kbs_Object),
    KBS_NAME_ROW(0x428002, qfv_CueModel, kbs_Object),
    KBS_ROW(0x428003, qfv_CueInfoList, qfv_CueModel),
    KBS_NAME_ROW(0x428004, qfv_CueModelFvc, qfr_FeatureVectorCreator),
    KBS_ROW(0x428005, qfv_SymCueModel, qfv_CueModel),
    KBS_ROW(0x428006, qfv_CompactFvc, qfv_CueModelFvc),
    KBS_ROW(0x428007, qfv_Gabor, kbs_Object),
    KBS_ROW(0x428008, qfv_AdvancedFvc, qfv_CueModelFvc),
    KBS_ROW(0x428009, qfv_PatchFvc, qfv_CueModelFvc),
    KBS_ROW(0x42800a, qfv_ImageTrafoFixedPatchFvc, qfv_CueModelFvc),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qfv_createObject(uint32_t classId) { return table.create(classId); }

void qfv_registerModule() { table.registerModule(qfv_createObject); }

void qfv_initModule() {
  static bool started = false;
  // The flag is set before the work starts, so a nested call returns at once as well.
  if (std::exchange(started, true)) return;
  qfr_initModule();
  qfv_registerModule();
}

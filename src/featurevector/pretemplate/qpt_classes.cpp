/*
 * Binds the class ids of this module to its classes in a table built at compile time, and
 * registers the function that creates objects by id. qpt_initModule calls three other initialisers
 * before it registers its own table.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x42b000, qpt_NoClass, qpt_NoClass),
    KBS_ROW(0x42b001, qpt_SclPreCue, kvc_PreCue),
    KBS_ROW(0x42b002, qpt_SclPreCueCreator, kvc_PreCueCreator),
    KBS_ROW(0x42b003, qpt_JpvParam, kbs_Object),
    KBS_ROW(0x42b004, qpt_Jpv, kbs_Object),
    KBS_ROW(0x42b005, qpt_JpvPreCue, kvc_PreCue),
    KBS_ROW(0x42b006, qpt_JpvPreCueCreator, kvc_PreCueCreator),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qpt_createObject(uint32_t classId) { return table.create(classId); }

void qpt_registerModule() { table.registerModule(qpt_createObject); }

void qpt_initModule() {
  static bool started = false;
  // The flag is set before the work starts, so a repeated or nested call returns at once.
  if (std::exchange(started, true)) return;
  qbs_init();
  qde_initModule();
  kvc_initModule();
  qpt_registerModule();
}

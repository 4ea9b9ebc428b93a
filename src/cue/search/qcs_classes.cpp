/*
 * Lists the classes of this module in a table, through which they are registered and created by
 * class id.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x426000, qcs_NoClass, qcs_NoClass),
    KBS_ROW(0x426001, qcs_Exhaustive, kvc_Searcher),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qcs_createObject(uint32_t classId) { return table.create(classId); }

void qcs_registerModule() { table.registerModule(qcs_createObject); }

void qcs_initModule() {
  static bool started = false;
  // The flag is set before the work starts, so a repeated or nested call returns at once.
  if (std::exchange(started, true)) return;
  kvc_initModule();
  qcs_registerModule();
}

/*
 * Registers a module whose class table has a single row, with its own descriptors and creation
 * function.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x400000, qbs_NoClass, qbs_NoClass),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qbs_createObject(uint32_t classId) { return table.create(classId); }

void qbs_registerModule() { table.registerModule(qbs_createObject); }

void qbs_init() {
  static bool started = false;
  // The flag is set before the work starts, so a repeated or nested call returns at once.
  if (std::exchange(started, true)) return;
  kbs_initKernel();
  qbs_registerModule();
}

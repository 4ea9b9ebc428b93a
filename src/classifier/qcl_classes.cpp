#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x42a000, qcl_NoClass, qcl_NoClass),
    KBS_NAME_ROW(0x42a001, qcl_BinClassifier, kbs_Object),
    KBS_ROW(0x42a002, qcl_BinClassifierModule, kpi_Module),
    KBS_NAME_ROW(0x42a003, qcl_MultiClassifier, kbs_Object),
    KBS_ROW(0x42a004, qcl_MultiClassifierModule, kpi_Module),
    KBS_NAME_ROW(0x42a005, qcl_Switch, kbs_Object),
    KBS_ROW(0x42a006, qcl_BinSwitch, qcl_Switch),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qcl_createObject(uint32_t classId) { return table.create(classId); }

void qcl_registerModule() { table.registerModule(qcl_createObject); }

void qcl_initModule() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  kpi_init();
  qbs_init();
  qcl_registerModule();
}

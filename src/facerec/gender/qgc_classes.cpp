/*
 * Makes the gender classes known to the runtime, so that it can create their objects from class
 * ids. `qgc_initModule` starts two other modules before it registers this table.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x424000, qgc_NoClass, qgc_NoClass),
    KBS_ROW(0x424001, qgc_Classifier, kpi_Module),
    KBS_ROW(0x424002, qgc_RectGenderFeature, kbs_Object),
    KBS_ROW(0x424003, qgc_GaborGenderFeature, kbs_Object),
    KBS_ROW(0x424004, qgc_LogLossGaborFeature, kbs_Object),
    KBS_ROW(0x424005, qgc_QclClassifier, kpi_Module),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qgc_createObject(uint32_t classId) { return table.create(classId); }

void qgc_registerModule() { table.registerModule(qgc_createObject); }

void qgc_initModule() {
  static bool started = false;
  // The flag is set before the other modules start, so a call that leads back here returns at
  // once.
  if (std::exchange(started, true)) return;
  qbs_init();
  qfr_initModule();
  qgc_registerModule();
}

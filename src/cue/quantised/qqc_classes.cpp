/*
 * Ties class ids to classes and their bases and offers them to the runtime as one module. The rows
 * feed a module table, which creates objects by id through qqc_createObject; registration hands
 * that function over. Starting the module starts four others first and registers this one last.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x423000, qqc_NoClass, qqc_NoClass),
    KBS_ROW(0x423001, qqc_Converter, kpi_Module),
    KBS_ROW(0x423002, qqc_Cue, kvc_Cue),
    KBS_ROW(0x423003, qqc_Relator, kvc_Relator),
    KBS_ROW(0x423004, qqc_Quantizer, kbs_Object),
    KBS_ROW(0x423005, qqc_VecMapArrChnVecMap, kts_VectorMap),
    KBS_ROW(0x423006, qqc_VecMapPrlArrVecMap, kts_VectorMap),
    KBS_ROW(0x423007, qqc_SubVecMap, kts_VectorMap),
    KBS_ROW(0x423008, qqc_PrjVecMap, kts_VectorMap),
    KBS_ROW(0x423009, qqc_L2NormVecMap, kts_VectorMap),
    KBS_ROW(0x42300a, qqc_PairAvgVecMap, kts_VectorMap),
    KBS_ROW(0x42300b, qqc_AddVecMap, kts_VectorMap),
    KBS_ROW(0x42300c, qqc_ScaleVecMap, kts_VectorMap),
    KBS_ROW(0x42300d, qqc_IdentityVecMap, kts_VectorMap),
    KBS_ROW(0x42300e, qqc_Fd2AbsVecMap, kts_VectorMap),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qqc_createObject(uint32_t classId) { return table.create(classId); }

void qqc_registerModule() { table.registerModule(qqc_createObject); }

void qqc_initModule() {
  static bool started = false;
  // The flag is set before the other modules start, so a call that comes back here from one of
  // them returns at once.
  if (std::exchange(started, true)) return;
  qbs_init();
  qfr_initModule();
  qpt_initModule();
  qop_initModule();
  qqc_registerModule();
}

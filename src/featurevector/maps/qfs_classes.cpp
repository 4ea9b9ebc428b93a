/*
 * Ties this module's classes to numeric ids and registers them with the runtime. A constant row
 * table and a parallel descriptor array feed one module table, which also creates objects by id.
 * Initialisation brings up the modules this one depends on before it registers its own table.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

// Ids rise by one from row to row. The abstract qfs_SimNormer has a name row and stands ahead of
// the classes derived from it.
static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x413000, qfs_NoClass, qfs_NoClass),
    KBS_ROW(0x413001, qfs_Projector, kts_VectorMap),
    KBS_ROW(0x413002, qfs_ImageProjector, kbs_Object),
    KBS_ROW(0x413003, qfs_PolarMap, kts_VectorMap),
    KBS_ROW(0x413004, qfs_KernelMap, kts_VectorMap),
    KBS_ROW(0x413005, qfs_LdpMap, kts_VectorMap),
    KBS_ROW(0x413006, qfs_LocalMapArr, kts_VectorMap),
    KBS_ROW(0x413007, qfs_IdentityMap, kts_VectorMap),
    KBS_ROW(0x413008, qfs_SplitMap, kts_VectorMap),
    KBS_ROW(0x413009, qfs_BiMap, kts_VectorMap),
    KBS_ROW(0x41300a, qfs_KernelScalarMap, kts_ScalarMap),
    KBS_ROW(0x41300b, qfs_SubVecMap, kts_VectorMap),
    KBS_ROW(0x41300c, qfs_TransVecMap, kts_VectorMap),
    KBS_ROW(0x41300d, qfs_CascadeMap, kts_ScalarMap),
    KBS_ROW(0x41300e, qfs_ScalarMapRelator, kvc_Relator),
    KBS_NAME_ROW(0x41300f, qfs_LdcScalarMap, kts_ScalarMap),
    KBS_ROW(0x413010, qfs_Hist2DScalarMap, kts_ScalarMap),
    KBS_NAME_ROW(0x413011, qfs_SimNormer, kbs_Object),
    KBS_ROW(0x413012, qfs_AvgSimNormer, qfs_SimNormer),
    KBS_ROW(0x413013, qfs_L1SimNormer, qfs_SimNormer),
    KBS_ROW(0x413014, qfs_L2SimNormer, qfs_SimNormer),
    KBS_ROW(0x413015, qfs_DummySimNormer, qfs_SimNormer),
    KBS_ROW(0x413016, qfs_MaxQSimNormer, qfs_SimNormer),
    KBS_ROW(0x413017, qfs_StdDevSimNormer, qfs_SimNormer),
    KBS_ROW(0x413018, qfs_SimNormerArr, qfs_SimNormer),
    KBS_ROW(0x413019, qfs_WindowSimNormer, qfs_SimNormer),
    KBS_ROW(0x41301a, qfs_RelatorSimNormerArrRelator, kvc_ArrRelator),
};
// The size follows the rows, so a new row gets its descriptor slot automatically. Constant
// initialisation makes the table ready before any dynamic initialiser runs.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qfs_createObject(uint32_t classId) { return table.create(classId); }

void qfs_registerModule() { table.registerModule(qfs_createObject); }

void qfs_initModule() {
  static bool started = false;
  // The flag is set before the other modules start, so a repeated call, even one made from within
  // them, returns at once.
  if (std::exchange(started, true)) return;
  qbs_init();
  kpi_init();
  kst_initModule();
  qfs_registerModule();
}

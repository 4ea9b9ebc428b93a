/*
 * Ties the classes of this module to numeric ids, so that an object can be created from its id.
 * The rows and an array of descriptors feed one static table, which does both the creating and the
 * registering. qfh_initModule is the entry point: it initializes the other modules first and
 * registers this table last.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

// The ids rise by one from row to row, without gaps. The first row names qfh_NoClass as its own
// base.
static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x415000, qfh_NoClass, qfh_NoClass),
    KBS_ROW(0x415001, qfh_Converter, kpi_Module),
    KBS_NAME_ROW(0x415002, qfh_DispRelator, kvc_Relator),
    KBS_NAME_ROW(0x415003, qfh_BinRelator, kvc_Relator),
    KBS_ROW(0x415004, qfh_BitCue, kvc_Cue),
    KBS_NAME_ROW(0x415005, qfh_BitPatch64, kvc_Cue),
    KBS_NAME_ROW(0x415006, qfh_BitPatch32, kvc_Cue),
    KBS_NAME_ROW(0x415007, qfh_BitPatch16, kvc_Cue),
    KBS_NAME_ROW(0x415008, qfh_PatchConverter, kpi_Module),
    KBS_NAME_ROW(0x415009, qfh_BitPatch64Relator, kvc_Relator),
    KBS_NAME_ROW(0x41500a, qfh_SivRelator, kvc_Relator),
    KBS_NAME_ROW(0x41500b, qfh_AreaRelator, kvc_Relator),
    KBS_ROW(0x41500c, qfh_RegionClassifier, kpi_Module),
    KBS_ROW(0x41500d, qfh_ClassifierCascade, kts_ScalarMap),
    KBS_ROW(0x41500e, qfh_RFScalarMap, kts_ScalarMap),
    KBS_NAME_ROW(0x41500f, qfh_BitImageCue, kvc_Cue),
    KBS_NAME_ROW(0x415010, qfh_BitImageConverter, kpi_Module),
    KBS_NAME_ROW(0x415011, qfh_BitImageRelator, kvc_Relator),
    KBS_ROW(0x415012, qfh_AdvancedConverter, kpi_Module),
    KBS_ROW(0x415013, qfh_TwinRelator, kvc_Relator),
    KBS_ROW(0x415014, qfh_TwinCue, kvc_Cue),
    KBS_ROW(0x415015, qfh_TwinConverter, kpi_Module),
    KBS_ROW(0x415016, qfh_BitImgCue, kvc_Cue),
    KBS_ROW(0x415017, qfh_BitImgConverter, kpi_Module),
    KBS_ROW(0x415018, qfh_BitImgRelator, kvc_Relator),
    KBS_ROW(0x415019, qfh_BitImgRigid32Relator, kvc_Relator),
    KBS_ROW(0x41501a, qfh_TwinArrRelator, kvc_ArrRelator),
    KBS_ROW(0x41501b, qfh_TwinCue1Relator, kvc_Relator),
    KBS_ROW(0x41501c, qfh_TwinCue2Relator, kvc_Relator),
    KBS_ROW(0x41501d, qfh_BitVecArrCue, kvc_Cue),
    KBS_ROW(0x41501e, qfh_BitVecArrCueRelator, kvc_Relator),
};
// The size follows the rows, so a new row gets its descriptor without a change here.
static constinit kbs_ClassId descriptors[std::size(rows)];
// constinit guarantees that the table is set up before any dynamic initializer runs, in whatever
// order those of other source files come.
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qfh_createObject(uint32_t classId) { return table.create(classId); }

void qfh_registerModule() { table.registerModule(qfh_createObject); }

void qfh_initModule() {
  static bool started = false;
  // The flag is set before the calls below, so a second call returns at once, even one made while
  // the first is still at work.
  if (std::exchange(started, true)) return;
  qfr_initModule();
  qfs_initModule();
  kpi_init();
  qfh_registerModule();
}

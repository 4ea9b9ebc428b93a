#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    {0x415000, "qfh_NoClass", "qfh_NoClass", nullptr},
    {0x415001, "qfh_Converter", "kpi_Module", &kbs_create<class qfh_Converter>},
    {0x415002, "qfh_DispRelator", "kvc_Relator", nullptr},
    {0x415003, "qfh_BinRelator", "kvc_Relator", nullptr},
    {0x415004, "qfh_BitCue", "kvc_Cue", &kbs_create<class qfh_BitCue>},
    {0x415005, "qfh_BitPatch64", "kvc_Cue", nullptr},
    {0x415006, "qfh_BitPatch32", "kvc_Cue", nullptr},
    {0x415007, "qfh_BitPatch16", "kvc_Cue", nullptr},
    {0x415008, "qfh_PatchConverter", "kpi_Module", nullptr},
    {0x415009, "qfh_BitPatch64Relator", "kvc_Relator", nullptr},
    {0x41500a, "qfh_SivRelator", "kvc_Relator", nullptr},
    {0x41500b, "qfh_AreaRelator", "kvc_Relator", nullptr},
    {0x41500c, "qfh_RegionClassifier", "kpi_Module", &kbs_create<class qfh_RegionClassifier>},
    {0x41500d, "qfh_ClassifierCascade", "kts_ScalarMap", &kbs_create<class qfh_ClassifierCascade>},
    {0x41500e, "qfh_RFScalarMap", "kts_ScalarMap", &kbs_create<class qfh_RFScalarMap>},
    {0x41500f, "qfh_BitImageCue", "kvc_Cue", nullptr},
    {0x415010, "qfh_BitImageConverter", "kpi_Module", nullptr},
    {0x415011, "qfh_BitImageRelator", "kvc_Relator", nullptr},
    {0x415012, "qfh_AdvancedConverter", "kpi_Module", &kbs_create<class qfh_AdvancedConverter>},
    {0x415013, "qfh_TwinRelator", "kvc_Relator", &kbs_create<class qfh_TwinRelator>},
    {0x415014, "qfh_TwinCue", "kvc_Cue", &kbs_create<class qfh_TwinCue>},
    {0x415015, "qfh_TwinConverter", "kpi_Module", &kbs_create<class qfh_TwinConverter>},
    {0x415016, "qfh_BitImgCue", "kvc_Cue", &kbs_create<class qfh_BitImgCue>},
    {0x415017, "qfh_BitImgConverter", "kpi_Module", &kbs_create<class qfh_BitImgConverter>},
    {0x415018, "qfh_BitImgRelator", "kvc_Relator", &kbs_create<class qfh_BitImgRelator>},
    {0x415019, "qfh_BitImgRigid32Relator", "kvc_Relator",
     &kbs_create<class qfh_BitImgRigid32Relator>},
    {0x41501a, "qfh_TwinArrRelator", "kvc_ArrRelator", &kbs_create<class qfh_TwinArrRelator>},
    {0x41501b, "qfh_TwinCue1Relator", "kvc_Relator", &kbs_create<class qfh_TwinCue1Relator>},
    {0x41501c, "qfh_TwinCue2Relator", "kvc_Relator", &kbs_create<class qfh_TwinCue2Relator>},
    {0x41501d, "qfh_BitVecArrCue", "kvc_Cue", &kbs_create<class qfh_BitVecArrCue>},
    {0x41501e, "qfh_BitVecArrCueRelator", "kvc_Relator",
     &kbs_create<class qfh_BitVecArrCueRelator>},
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qfh_createObject(uint32_t classId) { return table.create(classId); }

void qfh_registerModule() { table.registerModule(qfh_createObject); }

void qfh_initModule() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  qfr_initModule();
  qfs_initModule();
  kpi_init();
  qfh_registerModule();
}

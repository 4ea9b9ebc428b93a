#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    {0x428000, "qfv_NoClass", "qfv_NoClass", nullptr},
    {0x428001, "qfv_CueInfo", "kbs_Object", &kbs_create<class qfv_CueInfo>},
    {0x428002, "qfv_CueModel", "kbs_Object", nullptr},
    {0x428003, "qfv_CueInfoList", "qfv_CueModel", &kbs_create<class qfv_CueInfoList>},
    {0x428004, "qfv_CueModelFvc", "qfr_FeatureVectorCreator", nullptr},
    {0x428005, "qfv_SymCueModel", "qfv_CueModel", &kbs_create<class qfv_SymCueModel>},
    {0x428006, "qfv_CompactFvc", "qfv_CueModelFvc", &kbs_create<class qfv_CompactFvc>},
    {0x428007, "qfv_Gabor", "kbs_Object", &kbs_create<class qfv_Gabor>},
    {0x428008, "qfv_AdvancedFvc", "qfv_CueModelFvc", &kbs_create<class qfv_AdvancedFvc>},
    {0x428009, "qfv_PatchFvc", "qfv_CueModelFvc", &kbs_create<class qfv_PatchFvc>},
    {0x42800a, "qfv_ImageTrafoFixedPatchFvc", "qfv_CueModelFvc",
     &kbs_create<class qfv_ImageTrafoFixedPatchFvc>},
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qfv_createObject(uint32_t classId) { return table.create(classId); }

void qfv_registerModule() { table.registerModule(qfv_createObject); }

void qfv_initModule() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  qfr_initModule();
  qfv_registerModule();
}

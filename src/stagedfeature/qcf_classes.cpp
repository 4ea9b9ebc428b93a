#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    {0x427000, "qcf_NoClass", "qcf_NoClass", nullptr},
    {0x427001, "qcf_RectData", "qcf_NoClass", nullptr},
    {0x427002, "qcf_QuadData", "qcf_NoClass", nullptr},
    {0x427003, "qcf_WaveData", "qcf_NoClass", nullptr},
    {0x427004, "qcf_Patch", "kbs_Object", &kbs_create<class qcf_Patch>},
    {0x427005, "qcf_Opinion", "kbs_Object", &kbs_create<class qcf_Opinion>},
    {0x427006, "qcf_Feature", "kbs_Object", nullptr},
    {0x427007, "qcf_Sequence", "qcf_Feature", &kbs_create<class qcf_Sequence>},
    {0x427008, "qcf_Specs", "kbs_Object", &kbs_create<class qcf_Specs>},
    {0x427009, "qcf_RectFeature", "qcf_Feature", &kbs_create<class qcf_RectFeature>},
    {0x42700a, "qcf_QuadFeature", "qcf_Feature", &kbs_create<class qcf_QuadFeature>},
    {0x42700b, "qcf_WaveFeature", "qcf_Feature", &kbs_create<class qcf_WaveFeature>},
    {0x42700c, "qcf_PatchSize", "kbs_Object", &kbs_create<class qcf_PatchSize>},
    {0x42700d, "qcf_ChannelArr", "kbs_Object", &kbs_create<class qcf_ChannelArr>},
    {0x42700e, "qcf_AngleMap", "kbs_Object", &kbs_create<class qcf_AngleMap>},
    {0x42700f, "qcf_PatchBuf", "kbs_Object", &kbs_create<class qcf_PatchBuf>},
    {0x427010, "qcf_PrecisionDetector", "qde_Detector", &kbs_create<class qcf_PrecisionDetector>},
    {0x427011, "qcf_Image3C", "kbs_Object", &kbs_create<class qcf_Image3C>},
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qcf_createObject(uint32_t classId) { return table.create(classId); }

void qcf_registerModule() { table.registerModule(qcf_createObject); }

void qcf_initModule() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  qde_initModule();
  qcf_registerModule();
}

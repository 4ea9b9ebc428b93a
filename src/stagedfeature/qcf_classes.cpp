#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x427000, qcf_NoClass, qcf_NoClass),
    KBS_NAME_ROW(0x427001, qcf_RectData, qcf_NoClass),
    KBS_NAME_ROW(0x427002, qcf_QuadData, qcf_NoClass),
    KBS_NAME_ROW(0x427003, qcf_WaveData, qcf_NoClass),
    KBS_ROW(0x427004, qcf_Patch, kbs_Object),
    KBS_ROW(0x427005, qcf_Opinion, kbs_Object),
    KBS_NAME_ROW(0x427006, qcf_Feature, kbs_Object),
    KBS_ROW(0x427007, qcf_Sequence, qcf_Feature),
    KBS_ROW(0x427008, qcf_Specs, kbs_Object),
    KBS_ROW(0x427009, qcf_RectFeature, qcf_Feature),
    KBS_ROW(0x42700a, qcf_QuadFeature, qcf_Feature),
    KBS_ROW(0x42700b, qcf_WaveFeature, qcf_Feature),
    KBS_ROW(0x42700c, qcf_PatchSize, kbs_Object),
    KBS_ROW(0x42700d, qcf_ChannelArr, kbs_Object),
    KBS_ROW(0x42700e, qcf_AngleMap, kbs_Object),
    KBS_ROW(0x42700f, qcf_PatchBuf, kbs_Object),
    KBS_ROW(0x427010, qcf_PrecisionDetector, qde_Detector),
    KBS_ROW(0x427011, qcf_Image3C, kbs_Object),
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

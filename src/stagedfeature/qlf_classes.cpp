#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x425000, qlf_NoClass, qlf_NoClass),
    KBS_NAME_ROW(0x425001, qlf_Feature, kbs_Object),
    KBS_ROW(0x425002, qlf_Patch, kbs_Object),
    KBS_ROW(0x425003, qlf_Opinion, kbs_Object),
    KBS_ROW(0x425004, qlf_Sequence, qlf_Feature),
    KBS_ROW(0x425005, qlf_PatchSize, kbs_Object),
    KBS_NAME_ROW(0x425006, qlf_CompactRectData, qlf_NoClass),
    KBS_ROW(0x425007, qlf_CompactRectFeature, qlf_Feature),
    KBS_NAME_ROW(0x425008, qlf_CompactQuadData, qlf_NoClass),
    KBS_ROW(0x425009, qlf_CompactQuadFeature, qlf_Feature),
    KBS_NAME_ROW(0x42500a, qlf_CompactWaveData, qlf_NoClass),
    KBS_ROW(0x42500b, qlf_CompactWaveFeature, qlf_Feature),
    KBS_ROW(0x42500c, qlf_Specs, kbs_Object),
    KBS_ROW(0x42500d, qlf_ChannelDetector, qde_Detector),
    KBS_ROW(0x42500e, qlf_AngleMap, kbs_Object),
    KBS_ROW(0x42500f, qlf_LocalDetector, qde_LocalDetector),
    KBS_ROW(0x425010, qlf_ChannelArr, kbs_Object),
    KBS_ROW(0x425011, qlf_AdvancedDetector, qde_Detector),
    KBS_ROW(0x425012, qlf_BinClassifier, qcl_BinClassifier),
    KBS_ROW(0x425013, qlf_BinSymClassifier, qcl_BinClassifier),
    KBS_ROW(0x425014, qlf_MclRegSclMap, kts_ScalarMap),
    KBS_ROW(0x425015, qlf_PatchImageTrafo, qde_ImageTrafo),
    KBS_ROW(0x425016, qlf_MultiClassifier, qcl_MultiClassifier),
    KBS_ROW(0x425017, qlf_SingleLocalDetector, qde_LocalDetector),
    KBS_ROW(0x425018, qlf_Branch, qlf_Feature),
    KBS_ROW(0x425019, qlf_Tree, qlf_Feature),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qlf_createObject(uint32_t classId) { return table.create(classId); }

void qlf_registerModule() { table.registerModule(qlf_createObject); }

void qlf_initModule() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  qde_initModule();
  qcl_initModule();
  qop_initModule();
  qlf_registerModule();
}

#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x3000, kge_NoClass, kge_NoClass),
    KBS_NAME_ROW(0x3001, kge_Object2D, kbs_Object),
    KBS_ROW(0x3002, kge_Cluster2D, kge_Object2D),
    KBS_NAME_ROW(0x3003, removed, kge_NoClass),
    KBS_ROW(0x3004, kge_BallCluster2D, kge_Cluster2D),
    KBS_NAME_ROW(0x3005, kge_Object3D, kbs_Object),
    KBS_ROW(0x3006, kge_Cluster3D, kge_Object3D),
    KBS_NAME_ROW(0x3007, removed, kge_NoClass),
    KBS_NAME_ROW(0x3008, removed, kge_NoClass),
    KBS_NAME_ROW(0x3009, removed, kge_NoClass),
    KBS_NAME_ROW(0x300a, removed, kge_NoClass),
    KBS_ROW(0x300b, kge_RBFMap3D, kts_VectorMap3D),
    KBS_ROW(0x300c, kge_Cluster3DArr, kbs_Object),
    KBS_ROW(0x300d, kge_Cluster2DArr, kbs_Object),
    KBS_ROW(0x300e, kge_RBFMap2D, kts_VectorMap2D),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* kge_createObject(uint32_t classId) { return table.create(classId); }

void kge_registerModule() { table.registerModule(kge_createObject); }

void kge_initModule() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  kts_initModule();
  kge_registerModule();
}

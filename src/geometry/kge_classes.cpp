#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    {0x3000, "kge_NoClass", "kge_NoClass", nullptr},
    {0x3001, "kge_Object2D", "kbs_Object", nullptr},
    {0x3002, "kge_Cluster2D", "kge_Object2D", &kbs_create<class kge_Cluster2D>},
    {0x3003, "removed", "kge_NoClass", nullptr},
    {0x3004, "kge_BallCluster2D", "kge_Cluster2D", &kbs_create<class kge_BallCluster2D>},
    {0x3005, "kge_Object3D", "kbs_Object", nullptr},
    {0x3006, "kge_Cluster3D", "kge_Object3D", &kbs_create<class kge_Cluster3D>},
    {0x3007, "removed", "kge_NoClass", nullptr},
    {0x3008, "removed", "kge_NoClass", nullptr},
    {0x3009, "removed", "kge_NoClass", nullptr},
    {0x300a, "removed", "kge_NoClass", nullptr},
    {0x300b, "kge_RBFMap3D", "kts_VectorMap3D", &kbs_create<class kge_RBFMap3D>},
    {0x300c, "kge_Cluster3DArr", "kbs_Object", &kbs_create<class kge_Cluster3DArr>},
    {0x300d, "kge_Cluster2DArr", "kbs_Object", &kbs_create<class kge_Cluster2DArr>},
    {0x300e, "kge_RBFMap2D", "kts_VectorMap2D", &kbs_create<class kge_RBFMap2D>},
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

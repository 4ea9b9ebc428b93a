#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x7000, kgp_NoClass, kgp_NoClass),
    KBS_NAME_ROW(0x7001, kgp_BunchGraph, kgp_JetGraph),
    KBS_NAME_ROW(0x7002, kgp_BunchNode, kgp_JetNode),
    KBS_NAME_ROW(0x7003, kgp_Edge, kgp_NoClass),
    KBS_NAME_ROW(0x7004, kgp_Graph, kbs_Object),
    KBS_NAME_ROW(0x7005, kgp_JetGraph, kgp_SpatialGraph),
    KBS_NAME_ROW(0x7006, kgp_JetNode, kgp_SpatialNode),
    KBS_ROW(0x7007, kgp_ObjGraph, kgp_SpatialGraph),
    KBS_ROW(0x7008, kgp_ObjNode, kgp_SpatialNode),
    KBS_NAME_ROW(0x7009, kgp_PlainGraph, kgp_JetGraph),
    KBS_NAME_ROW(0x700a, kgp_PlainGraphList, kgp_NoClass),
    KBS_NAME_ROW(0x700b, kgp_PlainNode, kgp_JetNode),
    KBS_ROW(0x700c, kgp_RawGraph, kgp_Graph),
    KBS_ROW(0x700d, kgp_RawNode, kbs_Object),
    KBS_ROW(0x700e, kgp_SpatialGraph, kgp_RawGraph),
    KBS_ROW(0x700f, kgp_SpatialNode, kgp_RawNode),
    KBS_NAME_ROW(0x7010, kgp_JetNetGraph, kgp_JetGraph),
    KBS_NAME_ROW(0x7011, kgp_JetNetNode, kgp_JetNode),
    KBS_NAME_ROW(0x7012, kgp_SpatialMap, kbs_Object),
    KBS_NAME_ROW(0x7013, kgp_VectorMap2DCreator, kbs_Object),
    KBS_NAME_ROW(0x7014, kgp_GraphMetric, kbs_Object),
    KBS_ROW(0x7015, kgp_StdGraphMetric, kgp_GraphMetric),
    KBS_NAME_ROW(0x7016, kgp_GraphMerger, kbs_Object),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* kgp_createObject(uint32_t classId) { return table.create(classId); }

void kgp_registerModule() { table.registerModule(kgp_createObject); }

void kgp_initModule() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  kge_initModule();
  kgp_registerModule();
}

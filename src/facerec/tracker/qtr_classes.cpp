#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    {0x429000, "qtr_NoClass", "qtr_NoClass", nullptr},
    {0x429001, "qtr_Flow", "kbs_Object", nullptr},
    {0x429002, "qtr_Filter", "kbs_Object", nullptr},
    {0x429003, "qtr_StdTracker", "qde_Tracker", &kbs_create<class qtr_StdTracker>},
    {0x429004, "qtr_ScalarFilter", "kbs_Object", nullptr},
    {0x429005, "qtr_KalmanScalarFilter", "qtr_ScalarFilter",
     &kbs_create<class qtr_KalmanScalarFilter>},
    {0x429006, "qtr_RigidFilter", "qtr_Filter", &kbs_create<class qtr_RigidFilter>},
    {0x429007, "qtr_GaborFlow", "qtr_Flow", &kbs_create<class qtr_GaborFlow>},
    {0x429008, "qtr_Corrector", "kbs_Object", nullptr},
    {0x429009, "qtr_Revisor", "kbs_Object", nullptr},
    {0x42900a, "qtr_ScanRevisor", "qtr_Revisor", &kbs_create<class qtr_ScanRevisor>},
    {0x42900b, "qtr_Range", "kbs_Object", &kbs_create<class qtr_Range>},
    {0x42900c, "qtr_Track", "kbs_Object", nullptr},
    {0x42900d, "qtr_MultiTracker", "qde_Tracker", &kbs_create<class qtr_MultiTracker>},
    {0x42900e, "qtr_StdTrack", "qtr_Track", &kbs_create<class qtr_StdTrack>},
    {0x42900f, "qtr_RigidPlanarFilter", "qtr_Filter", &kbs_create<class qtr_RigidPlanarFilter>},
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qtr_factory(uint32_t classId) { return table.create(classId); }

void qtr_registerModule() { table.registerModule(qtr_factory); }

void qtr_initModule() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  kpi_init();
  kgc_initModule();
  qde_initModule();
  qtr_registerModule();
}

/*
 * Builds the class table of the tracker module and hooks it into the runtime. Each row gives an
 * id, a class and its base, and the table joins the rows to a descriptor array of the same length.
 * The factory creates objects from that table by id, and qtr_initModule starts the modules this
 * one builds on before it registers its own classes.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x429000, qtr_NoClass, qtr_NoClass),
    KBS_NAME_ROW(0x429001, qtr_Flow, kbs_Object),
    KBS_NAME_ROW(0x429002, qtr_Filter, kbs_Object),
    KBS_ROW(0x429003, qtr_StdTracker, qde_Tracker),
    KBS_NAME_ROW(0x429004, qtr_ScalarFilter, kbs_Object),
    KBS_ROW(0x429005, qtr_KalmanScalarFilter, qtr_ScalarFilter),
    KBS_ROW(0x429006, qtr_RigidFilter, qtr_Filter),
    KBS_ROW(0x429007, qtr_GaborFlow, qtr_Flow),
    KBS_NAME_ROW(0x429008, qtr_Corrector, kbs_Object),
    KBS_NAME_ROW(0x429009, qtr_Revisor, kbs_Object),
    KBS_ROW(0x42900a, qtr_ScanRevisor, qtr_Revisor),
    KBS_ROW(0x42900b, qtr_Range, kbs_Object),
    KBS_NAME_ROW(0x42900c, qtr_Track, kbs_Object),
    KBS_ROW(0x42900d, qtr_MultiTracker, qde_Tracker),
    KBS_ROW(0x42900e, qtr_StdTrack, qtr_Track),
    KBS_ROW(0x42900f, qtr_RigidPlanarFilter, qtr_Filter),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qtr_factory(uint32_t classId) { return table.create(classId); }

void qtr_registerModule() { table.registerModule(qtr_factory); }

void qtr_initModule() {
  static bool started = false;
  // The flag is set before the other modules start, so a nested call returns at once instead of
  // recursing.
  if (std::exchange(started, true)) return;
  kpi_init();
  kgc_initModule();
  qde_initModule();
  qtr_registerModule();
}

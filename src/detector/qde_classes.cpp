/*
 * Keeps a constant table of the module's classes, each with its id and base class, and registers
 * that table with the runtime. qde_createObject makes objects from the same table, and its address
 * is handed over at registration. qde_initModule is the entry point: it starts four other modules
 * first and registers this one last.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x41f000, qde_NoClass, qde_NoClass),
    KBS_NAME_ROW(0x41f001, qde_Detector, kbs_Object),
    KBS_ROW(0x41f002, qde_DetInfo, kbs_Object),
    KBS_ROW(0x41f003, qde_DetInfoArr, kbs_Object),
    KBS_NAME_ROW(0x41f004, qde_LocalDetector, kbs_Object),
    KBS_NAME_ROW(0x41f005, qde_FacePose, kbs_FloatArr),
    KBS_ROW(0x41f006, qde_LocalDetectorSequence, qde_LocalDetector),
    KBS_ROW(0x41f007, qde_LocalDetectorPrlArr, qde_LocalDetector),
    KBS_ROW(0x41f008, qde_LocalPoseDetector, qde_LocalDetector),
    KBS_NAME_ROW(0x41f009, qde_PoseEstimator, kbs_Object),
    KBS_ROW(0x41f00a, qde_LinearPoseEstimator, qde_PoseEstimator),
    KBS_ROW(0x41f00b, qde_DetectorModule, kpi_Module),
    KBS_ROW(0x41f00c, qde_BoxParam, kbs_Object),
    KBS_NAME_ROW(0x41f00d, qde_Tracker, kbs_Object),
    KBS_ROW(0x41f00e, qde_TrackerModule, kpi_Module),
    KBS_NAME_ROW(0x41f00f, qde_TrackInfo, kbs_Object),
    KBS_ROW(0x41f010, qde_TrackInfoArr, kbs_Object),
    KBS_NAME_ROW(0x41f011, qde_ImageTrafo, kbs_Object),
    KBS_ROW(0x41f012, qde_RefDistance, kbs_Object),
    KBS_ROW(0x41f013, qde_StdGraphMerger, kgp_GraphMerger),
};
// Sized from the rows, so a new row gets its descriptor without a second count to maintain. Being
// constinit, neither object depends on the order in which dynamic initializers run.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qde_createObject(uint32_t classId) { return table.create(classId); }

void qde_registerModule() { table.registerModule(qde_createObject); }

void qde_initModule() {
  static bool started = false;
  // The flag is already set while the other modules start, so a nested or later call returns at
  // once.
  if (std::exchange(started, true)) return;
  kgp_initModule();
  kim_initModule();
  kpi_init();
  qbs_init();
  qde_registerModule();
}

#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    {0x41f000, "qde_NoClass", "qde_NoClass", nullptr},
    {0x41f001, "qde_Detector", "kbs_Object", nullptr},
    {0x41f002, "qde_DetInfo", "kbs_Object", &kbs_create<class qde_DetInfo>},
    {0x41f003, "qde_DetInfoArr", "kbs_Object", &kbs_create<class qde_DetInfoArr>},
    {0x41f004, "qde_LocalDetector", "kbs_Object", nullptr},
    {0x41f005, "qde_FacePose", "kbs_FloatArr", nullptr},
    {0x41f006, "qde_LocalDetectorSequence", "qde_LocalDetector",
     &kbs_create<class qde_LocalDetectorSequence>},
    {0x41f007, "qde_LocalDetectorPrlArr", "qde_LocalDetector",
     &kbs_create<class qde_LocalDetectorPrlArr>},
    {0x41f008, "qde_LocalPoseDetector", "qde_LocalDetector",
     &kbs_create<class qde_LocalPoseDetector>},
    {0x41f009, "qde_PoseEstimator", "kbs_Object", nullptr},
    {0x41f00a, "qde_LinearPoseEstimator", "qde_PoseEstimator",
     &kbs_create<class qde_LinearPoseEstimator>},
    {0x41f00b, "qde_DetectorModule", "kpi_Module", &kbs_create<class qde_DetectorModule>},
    {0x41f00c, "qde_BoxParam", "kbs_Object", &kbs_create<class qde_BoxParam>},
    {0x41f00d, "qde_Tracker", "kbs_Object", nullptr},
    {0x41f00e, "qde_TrackerModule", "kpi_Module", &kbs_create<class qde_TrackerModule>},
    {0x41f00f, "qde_TrackInfo", "kbs_Object", nullptr},
    {0x41f010, "qde_TrackInfoArr", "kbs_Object", &kbs_create<class qde_TrackInfoArr>},
    {0x41f011, "qde_ImageTrafo", "kbs_Object", nullptr},
    {0x41f012, "qde_RefDistance", "kbs_Object", &kbs_create<class qde_RefDistance>},
    {0x41f013, "qde_StdGraphMerger", "kgp_GraphMerger", &kbs_create<class qde_StdGraphMerger>},
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qde_createObject(uint32_t classId) { return table.create(classId); }

void qde_registerModule() { table.registerModule(qde_createObject); }

void qde_initModule() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  kgp_initModule();
  kim_initModule();
  kpi_init();
  qbs_init();
  qde_registerModule();
}

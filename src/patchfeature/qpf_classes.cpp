/*
 * Connects the classes of this module to the runtime's class table. Each row ties an id to a class
 * and its base, and the table built from the rows creates objects by id and registers the module
 * with that creator. qpf_initModule is the entry point, and repeated calls have no further effect.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x41c000, qpf_NoClass, qpf_NoClass),
    KBS_NAME_ROW(0x41c001, qpf_Feature, kbs_Object),
    KBS_ROW(0x41c002, qpf_Sequence, qpf_Feature),
    KBS_ROW(0x41c003, qpf_LogisticFeature, qpf_Feature),
    KBS_ROW(0x41c004, qpf_Sample, kbs_Object),
    KBS_ROW(0x41c005, qpf_Scanner, kbs_Object),
    KBS_ROW(0x41c006, qpf_ScanDetector, qde_Detector),
    KBS_ROW(0x41c007, qpf_PixelFeature, qpf_Feature),
    KBS_ROW(0x41c008, qpf_NdpFeature, qpf_Feature),
    KBS_ROW(0x41c009, qpf_RectFeature, qpf_Feature),
    KBS_ROW(0x41c00a, qpf_FourierFeature, qpf_Feature),
    KBS_ROW(0x41c00b, qpf_GlpFeature, qpf_Feature),
    KBS_ROW(0x41c00c, qpf_SatScanner, kbs_Object),
    KBS_ROW(0x41c00d, qpf_SatDetector, qde_Detector),
    KBS_ROW(0x41c00e, qpf_SatFeature, qpf_Feature),
    KBS_ROW(0x41c00f, qpf_RollEstimator, kbs_Object),
    KBS_ROW(0x41c010, qpf_LocalScanner, kbs_Object),
    KBS_ROW(0x41c011, qpf_LocalDetector, qde_LocalDetector),
    KBS_ROW(0x41c012, qpf_CompactRectFeature, qpf_Feature),
    KBS_ROW(0x41c013, qpf_PyramidSatFeature, qpf_Feature),
    KBS_ROW(0x41c014, qpf_PoseFeature, qpf_Feature),
    KBS_ROW(0x41c015, qpf_PyramidSatDetector, kbs_Object),
    KBS_ROW(0x41c016, qpf_EigenShapeMap, kgp_SpatialMap),
};
// Sized from rows, so that a new row gets its descriptor without a second edit.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qpf_createObject(uint32_t classId) { return table.create(classId); }

void qpf_registerModule() { table.registerModule(qpf_createObject); }

void qpf_initModule() {
  static bool started = false;
  // The flag is set before the work starts, so a call that comes back here during qbf_initModule
  // returns at once instead of recursing.
  if (std::exchange(started, true)) return;
  qbf_initModule();
  qpf_registerModule();
}

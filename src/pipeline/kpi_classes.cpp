/*
 * Lists the classes of this module with their numbers and makes them known to the runtime. The
 * table joins each row with a descriptor, kpi_createObject makes an object from a class number
 * through it, and kpi_registerClasses hands that function over. kpi_init is the way in: it starts
 * two other modules first and does its work once.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

// The numbers run without a gap from 0xb000 to 0xb025, so row 9 holds 0xb009. Classes that are
// gone keep their row under the name `removed`, which keeps the later rows in place and their
// numbers from being used again. The abstract kpi_Module has a name row too.
static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0xb000, kpi_NoClass, kpi_NoClass),
    KBS_ROW(0xb001, kpi_BckSupCnv, kpi_Module),
    KBS_ROW(0xb002, kpi_CommonDCR, kbs_DataCarrier),
    KBS_ROW(0xb003, kpi_CopyCnv, kpi_Module),
    KBS_ROW(0xb004, kpi_CrpRszCnv, kpi_Module),
    KBS_ROW(0xb005, kpi_DataChannel, kpi_Module),
    KBS_NAME_ROW(0xb006, removed, kpi_NoClass),
    KBS_NAME_ROW(0xb007, removed, kpi_NoClass),
    KBS_NAME_ROW(0xb008, removed, kpi_NoClass),
    KBS_ROW(0xb009, kpi_GeneralModule, kpi_Module),
    KBS_ROW(0xb00a, kpi_VisualCueCnv, kpi_Module),
    KBS_ROW(0xb00b, kpi_HstEquCnv, kpi_Module),
    KBS_NAME_ROW(0xb00c, removed, kpi_NoClass),
    KBS_NAME_ROW(0xb00d, removed, kpi_NoClass),
    KBS_NAME_ROW(0xb00e, kpi_Landmarker, kpi_Module),
    KBS_NAME_ROW(0xb00f, kpi_Module, kbs_Object),
    KBS_ROW(0xb010, kpi_ModuleList, kpi_Module),
    KBS_ROW(0xb011, kpi_MotionCor, kpi_Module),
    KBS_NAME_ROW(0xb012, kpi_PlnGrpCnv, kpi_Module),
    KBS_ROW(0xb013, kpi_PosCorCnv, kpi_Module),
    KBS_ROW(0xb014, kpi_PoseEst, kpi_Module),
    KBS_ROW(0xb015, kpi_RFObjectFinder, kpi_Module),
    KBS_ROW(0xb016, kpi_SpcGrpCnv, kpi_Module),
    KBS_ROW(0xb017, kpi_StatusCnv, kpi_Module),
    KBS_NAME_ROW(0xb018, removed, kpi_NoClass),
    KBS_NAME_ROW(0xb019, kpi_VideoSource, kpi_Module),
    KBS_NAME_ROW(0xb01a, kpi_AdvancedLandmarker, kpi_Module),
    KBS_NAME_ROW(0xb01b, kpi_MPEGSource, kpi_Module),
    KBS_NAME_ROW(0xb01c, kpi_PoiScanner, kpi_Module),
    KBS_ROW(0xb01d, kpi_AltCnv, kpi_Module),
    KBS_NAME_ROW(0xb01e, kpi_LocalMarker, kpi_Module),
    KBS_NAME_ROW(0xb01f, kpi_AdvancedPoiScanner, kpi_Module),
    KBS_NAME_ROW(0xb020, kpi_MultiCueExtractor, kpi_Module),
    KBS_ROW(0xb021, kpi_MotionCorState, kbs_Object),
    KBS_ROW(0xb022, kpi_SharedItem, kbs_Object),
    KBS_ROW(0xb023, kpi_SharedItemManager, kbs_Object),
    KBS_ROW(0xb024, kpi_RFLandmarker, kpi_Module),
    KBS_ROW(0xb025, kpi_DetectorTest, kbs_Test),
};
// One for each row; the size follows the table by itself. Being constinit, descriptors and table
// are ready before any constructor of a global object runs.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* kpi_createObject(uint32_t classId) { return table.create(classId); }

void kpi_registerClasses() { table.registerModule(kpi_createObject); }

void kpi_init() {
  static bool started = false;
  // Sets the flag and tests its old value in one step. It is set before the other modules start,
  // so a call that comes back here from them returns at once.
  if (std::exchange(started, true)) return;
  kgc_initModule();
  krf_initModule();
  kpi_registerClasses();
}

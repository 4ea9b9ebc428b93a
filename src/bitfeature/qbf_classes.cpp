/*
 * Makes the module's classes known to the runtime under fixed numbers and lets objects be created
 * from such a number. The rows are the single source: the descriptors take their length from them,
 * the table joins both, and qbf_createObject passes requests on to it. qbf_initModule is the way
 * in; it starts the kim and qde modules before it registers this one, and a repeated call does
 * nothing.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

// The numbers rise by one from row to row. The last name in a row need not be the direct C++ base:
// both scan detectors give qbf_LocalDetector, though they derive from it through
// qbf_ScanNodeDetector, which has no row.
static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x416000, qbf_NoClass, qbf_NoClass),
    KBS_ROW(0x416001, qbf_Scanner, kbs_Object),
    KBS_NAME_ROW(0x416002, qbf_Feature, kbs_Object),
    KBS_ROW(0x416003, qbf_Cascade, qbf_Feature),
    KBS_ROW(0x416004, qbf_BitParam, kbs_Object),
    KBS_NAME_ROW(0x416005, qbf_Detector, qde_Detector),
    KBS_ROW(0x416006, qbf_ScanDetector, qbf_Detector),
    KBS_ROW(0x416007, qbf_FullFeature, qbf_Feature),
    KBS_ROW(0x416008, qbf_Sequence, qbf_Feature),
    KBS_ROW(0x416009, qbf_L04Cpt6x6Ftr, qbf_Feature),
    KBS_ROW(0x41600a, qbf_L04Cpt4x4Ftr, qbf_Feature),
    KBS_ROW(0x41600b, qbf_L01Cpt4x4Ftr, qbf_Feature),
    KBS_ROW(0x41600c, qbf_L01Sum2x2Ftr, qbf_Feature),
    KBS_ROW(0x41600d, qbf_L01Raa2x2Ftr, qbf_Feature),
    KBS_ROW(0x41600e, qbf_L01Roo2x2Ftr, qbf_Feature),
    KBS_ROW(0x41600f, qbf_L01Rao2x2Ftr, qbf_Feature),
    KBS_ROW(0x416010, qbf_L00Tld1x1Ftr, qbf_Feature),
    KBS_ROW(0x416011, qbf_L01Tld1x1Ftr, qbf_Feature),
    KBS_ROW(0x416012, qbf_AdvancedLocalScanDetector, qbf_LocalDetector),
    KBS_ROW(0x416013, qbf_LocalScanner, kbs_Object),
    KBS_ROW(0x416014, qbf_Loose1x8Feature, qbf_Feature),
    KBS_ROW(0x416015, qbf_Loose2x4Feature, qbf_Feature),
    KBS_ROW(0x416016, qbf_L04Dns2x2Ftr, qbf_Feature),
    KBS_ROW(0x416017, qbf_CoverFeature, qbf_Feature),
    KBS_ROW(0x416018, qbf_I04Dns2x2Ftr, qbf_Feature),
    KBS_ROW(0x416019, qbf_I04Tld2x4Ftr, qbf_Feature),
    KBS_ROW(0x41601a, qbf_I04Dns2x4Ftr, qbf_Feature),
    KBS_ROW(0x41601b, qbf_L01Tld2x4Ftr, qbf_Feature),
    KBS_ROW(0x41601c, qbf_L01Dns2x4Ftr, qbf_Feature),
    KBS_ROW(0x41601d, qbf_L04Dns2x4Ftr, qbf_Feature),
    KBS_ROW(0x41601e, qbf_W16Dns3x3Ftr, qbf_Feature),
    KBS_ROW(0x41601f, qbf_L04Dns3x3Ftr, qbf_Feature),
    KBS_ROW(0x416020, qbf_L06Dns3x3Ftr, qbf_Feature),
    KBS_ROW(0x416021, qbf_W16Dns4x4Ftr, qbf_Feature),
    KBS_ROW(0x416022, qbf_L06Dns4x4Ftr, qbf_Feature),
    KBS_ROW(0x416023, qbf_L06DnsNx4x4Ftr, qbf_Feature),
    KBS_NAME_ROW(0x416024, qbf_LocalDetector, kbs_Object),
    KBS_ROW(0x416025, qbf_LocalScanDetector, qbf_LocalDetector),
    KBS_ROW(0x416026, qbf_LocalScanInfo, kbs_Object),
    KBS_ROW(0x416027, qbf_L04Tld2x4Ftr, qbf_Feature),
};
// One descriptor for each row, also after a row is added. With constinit, both objects are ready
// before any dynamic initialisation runs.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qbf_createObject(uint32_t classId) { return table.create(classId); }

void qbf_registerModule() { table.registerModule(qbf_createObject); }

void qbf_initModule() {
  static bool started = false;
  // The flag is set before the work starts, so a call that comes back here from another module's
  // start returns at once.
  if (std::exchange(started, true)) return;
  kim_initModule();
  qde_initModule();
  qbf_registerModule();
}

/*
 * Lists the classes of this module with their ids and makes them available for creation by id.
 * qop_initModule starts the modules it calls first and then registers the table together with
 * qop_createObject, which hands each request to that table.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x42c000, qop_NoClass, qop_NoClass),
    KBS_ROW(0x42c001, qop_VecMapArrChnVecMap, kts_VectorMap),
    KBS_ROW(0x42c002, qop_SubVecMap, kts_VectorMap),
    KBS_ROW(0x42c003, qop_CubVecMap, kts_VectorMap),
    KBS_ROW(0x42c004, qop_SquVecMap, kts_VectorMap),
    KBS_ROW(0x42c005, qop_LinInterpSclOp, kts_ScalarOperator),
    KBS_ROW(0x42c006, qop_LogitSclOp, kts_ScalarOperator),
    KBS_ROW(0x42c007, qop_VecMapPrlArrVecMap, kts_VectorMap),
    KBS_ROW(0x42c008, qop_PrjVecMap, kts_VectorMap),
    KBS_ROW(0x42c009, qop_L2NormVecMap, kts_VectorMap),
    KBS_ROW(0x42c00a, qop_PairAvgVecMap, kts_VectorMap),
    KBS_ROW(0x42c00b, qop_AddVecMap, kts_VectorMap),
    KBS_ROW(0x42c00c, qop_ScaleVecMap, kts_VectorMap),
    KBS_ROW(0x42c00d, qop_IdentityVecMap, kts_VectorMap),
    KBS_ROW(0x42c00e, qop_Fd2AbsVecMap, kts_VectorMap),
    KBS_ROW(0x42c00f, qop_Fourier32ImgVecMap, kim_ImageVecMap),
};
// Sized from the rows, so a new row gets its descriptor without a second edit.
static constinit kbs_ClassId descriptors[std::size(rows)];
// constinit has the table ready before any dynamic initialiser runs, so start-up code may already
// use it.
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qop_createObject(uint32_t classId) { return table.create(classId); }

void qop_registerModule() { table.registerModule(qop_createObject); }

void qop_initModule() {
  static bool started = false;
  // The flag is set before the other modules start, so a call that leads back here returns at
  // once.
  if (std::exchange(started, true)) return;
  qbs_init();
  kts_initModule();
  kim_initModule();
  qop_registerModule();
}

/*
 * Lists the basic classes with their ids and parents, and starts the kernel. kbs_init registers
 * the table together with kbs_createBasicObject, which turns a class id into an object.
 * kbs_initKernel puts the start-up steps in their order: ksm_init, then this table, then the phase
 * tables.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

// The position of a row equals its id: kbs_FloatObj, 0x19, stands at index 25. Id 0x13 keeps a row
// though its class is gone, so that those behind it stay in place. A parent may follow its child,
// as kbs_ObjectCollection, 0x21, follows kbs_ObjectList, 0x15.
static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x0, kbs_NoClass, kbs_NoClass),
    KBS_ROW(0x1, kbs_AbsPhaseArr, kbs_Object),
    KBS_ROW(0x2, kbs_BoolArr, kbs_Object),
    KBS_ROW(0x3, kbs_ByteArr, kbs_Object),
    KBS_NAME_ROW(0x4, kbs_Command, kbs_NoClass),
    KBS_ROW(0x5, kbs_ComplexArr, kbs_Object),
    KBS_ROW(0x6, kbs_DoubleArr, kbs_Object),
    KBS_ROW(0x7, kbs_FloatArr, kbs_Object),
    KBS_ROW(0x8, kbs_FloatArrArr, kbs_Object),
    KBS_ROW(0x9, kbs_FloatArrArrArr, kbs_Object),
    KBS_ROW(0xa, kbs_IntArr, kbs_Object),
    KBS_NAME_ROW(0xb, kbs_Object, kbs_NoClass),
    KBS_NAME_ROW(0xc, kbs_RGBByteArr, kbs_NoClass),
    KBS_ROW(0xd, kbs_ShortArr, kbs_Object),
    KBS_NAME_ROW(0xe, kbs_String, kbs_NoClass),
    KBS_NAME_ROW(0xf, kbs_Time, kbs_NoClass),
    KBS_ROW(0x10, kbs_IntAssoc, kbs_Object),
    KBS_NAME_ROW(0x11, kbs_DataCarrier, kbs_Object),
    KBS_NAME_ROW(0x12, kbs_WString, kbs_NoClass),
    KBS_NAME_ROW(0x13, removed, kbs_NoClass),
    KBS_NAME_ROW(0x14, kbs_Reserved20, kbs_NoClass),
    KBS_ROW(0x15, kbs_ObjectList, kbs_ObjectCollection),
    KBS_ROW(0x16, kbs_ObjectArr, kbs_ObjectCollection),
    KBS_NAME_ROW(0x17, kbs_ObjectRef, kbs_NoClass),
    KBS_NAME_ROW(0x18, kbs_ObjectFRef, kbs_NoClass),
    KBS_ROW(0x19, kbs_FloatObj, kbs_Object),
    KBS_ROW(0x1a, kbs_IntObj, kbs_Object),
    KBS_ROW(0x1b, kbs_StringObj, kbs_Object),
    KBS_ROW(0x1c, kbs_StringListObj, kbs_Object),
    KBS_ROW(0x1d, kbs_BoolObj, kbs_Object),
    KBS_ROW(0x1e, kbs_ObjectFList, kbs_ObjectCollection),
    KBS_ROW(0x1f, kbs_DoubleObj, kbs_Object),
    KBS_ROW(0x20, kbs_ObjectSet, kbs_ObjectCollection),
    KBS_NAME_ROW(0x21, kbs_ObjectCollection, kbs_Object),
    KBS_ROW(0x22, kbs_CodeVersion, kbs_Object),
    KBS_ROW(0x23, kbs_Int64Arr, kbs_Object),
    KBS_ROW(0x24, kbs_StringArr, kbs_Object),
    KBS_ROW(0x25, kbs_Int64Obj, kbs_Object),
    KBS_NAME_ROW(0x26, kbs_Test, kbs_Object),
};
// One descriptor for each row. With constinit both objects are ready before any constructor of a
// static object runs.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* kbs_createBasicObject(uint32_t classId) { return table.create(classId); }

void kbs_init() { table.registerModule(kbs_createBasicObject); }

void kbs_initKernel() {
  static bool started = false;
  // The flag is set before the work starts, so a nested or later call returns at once.
  if (std::exchange(started, true)) return;
  ksm_init();
  kbs_init();
  kbs_initPhaseTables();
}

#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    {0x0, "kbs_NoClass", "kbs_NoClass", nullptr},
    {0x1, "kbs_AbsPhaseArr", "kbs_Object", &kbs_create<class kbs_AbsPhaseArr>},
    {0x2, "kbs_BoolArr", "kbs_Object", &kbs_create<class kbs_BoolArr>},
    {0x3, "kbs_ByteArr", "kbs_Object", &kbs_create<class kbs_ByteArr>},
    {0x4, "kbs_Command", "kbs_NoClass", nullptr},
    {0x5, "kbs_ComplexArr", "kbs_Object", &kbs_create<class kbs_ComplexArr>},
    {0x6, "kbs_DoubleArr", "kbs_Object", &kbs_create<class kbs_DoubleArr>},
    {0x7, "kbs_FloatArr", "kbs_Object", &kbs_create<class kbs_FloatArr>},
    {0x8, "kbs_FloatArrArr", "kbs_Object", &kbs_create<class kbs_FloatArrArr>},
    {0x9, "kbs_FloatArrArrArr", "kbs_Object", &kbs_create<class kbs_FloatArrArrArr>},
    {0xa, "kbs_IntArr", "kbs_Object", &kbs_create<class kbs_IntArr>},
    {0xb, "kbs_Object", "kbs_NoClass", nullptr},
    {0xc, "kbs_RGBByteArr", "kbs_NoClass", nullptr},
    {0xd, "kbs_ShortArr", "kbs_Object", &kbs_create<class kbs_ShortArr>},
    {0xe, "kbs_String", "kbs_NoClass", nullptr},
    {0xf, "kbs_Time", "kbs_NoClass", nullptr},
    {0x10, "kbs_IntAssoc", "kbs_Object", &kbs_create<class kbs_IntAssoc>},
    {0x11, "kbs_DataCarrier", "kbs_Object", nullptr},
    {0x12, "kbs_WString", "kbs_NoClass", nullptr},
    {0x13, "removed", "kbs_NoClass", nullptr},
    {0x14, "kbs_Reserved20", "kbs_NoClass", nullptr},
    {0x15, "kbs_ObjectList", "kbs_ObjectCollection", &kbs_create<class kbs_ObjectList>},
    {0x16, "kbs_ObjectArr", "kbs_ObjectCollection", &kbs_create<class kbs_ObjectArr>},
    {0x17, "kbs_ObjectRef", "kbs_NoClass", nullptr},
    {0x18, "kbs_ObjectFRef", "kbs_NoClass", nullptr},
    {0x19, "kbs_FloatObj", "kbs_Object", &kbs_create<class kbs_FloatObj>},
    {0x1a, "kbs_IntObj", "kbs_Object", &kbs_create<class kbs_IntObj>},
    {0x1b, "kbs_StringObj", "kbs_Object", &kbs_create<class kbs_StringObj>},
    {0x1c, "kbs_StringListObj", "kbs_Object", &kbs_create<class kbs_StringListObj>},
    {0x1d, "kbs_BoolObj", "kbs_Object", &kbs_create<class kbs_BoolObj>},
    {0x1e, "kbs_ObjectFList", "kbs_ObjectCollection", &kbs_create<class kbs_ObjectFList>},
    {0x1f, "kbs_DoubleObj", "kbs_Object", &kbs_create<class kbs_DoubleObj>},
    {0x20, "kbs_ObjectSet", "kbs_ObjectCollection", &kbs_create<class kbs_ObjectSet>},
    {0x21, "kbs_ObjectCollection", "kbs_Object", nullptr},
    {0x22, "kbs_CodeVersion", "kbs_Object", &kbs_create<class kbs_CodeVersion>},
    {0x23, "kbs_Int64Arr", "kbs_Object", &kbs_create<class kbs_Int64Arr>},
    {0x24, "kbs_StringArr", "kbs_Object", &kbs_create<class kbs_StringArr>},
    {0x25, "kbs_Int64Obj", "kbs_Object", &kbs_create<class kbs_Int64Obj>},
    {0x26, "kbs_Test", "kbs_Object", nullptr},
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* kbs_createBasicObject(uint32_t classId) { return table.create(classId); }

void kbs_init() { table.registerModule(kbs_createBasicObject); }

void kbs_initKernel() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  ksm_init();
  kbs_init();
  kbs_initPhaseTables();
}

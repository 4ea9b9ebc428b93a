/*
 * Lists the module's classes in one table of id, name and base class, and hands that table to the
 * kernel. The rows are constant data, and the table object ties them to an equally long array of
 * descriptors. kts_initModule brings up the kernel first and then registers the table together
 * with kts_createObject, which passes a class id on to the table.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

// The ids run without a gap, so row i has the id 0x1000 + i: kts_FloatRect in row 19 has 0x1013.
// The row named removed keeps 0x1002 occupied, so the ids behind it stay in step with their rows.
// The polygons, declared abstract, and the plain value kts_Line have a name row; the rectangles,
// declared with KBS_CLASS, have a full one.
static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x1000, kts_NoClass, kts_NoClass),
    KBS_ROW(0x1001, kts_AbsPhaseVec, kbs_AbsPhaseArr),
    KBS_NAME_ROW(0x1002, removed, kts_NoClass),
    KBS_NAME_ROW(0x1003, kts_ComplexMat, kts_NoClass),
    KBS_ROW(0x1004, kts_ComplexVec, kbs_ComplexArr),
    KBS_NAME_ROW(0x1005, kts_Double2DMat, kts_NoClass),
    KBS_NAME_ROW(0x1006, kts_Double2DVec, kts_NoClass),
    KBS_NAME_ROW(0x1007, kts_Double3DMat, kts_NoClass),
    KBS_NAME_ROW(0x1008, kts_Double3DVec, kts_NoClass),
    KBS_ROW(0x1009, kts_DoubleVec, kbs_DoubleArr),
    KBS_ROW(0x100a, kts_Float2DMat, kts_VectorMap2D),
    KBS_NAME_ROW(0x100b, kts_Float2DVec, kts_NoClass),
    KBS_ROW(0x100c, kts_Float2DVecArr, kbs_Object),
    KBS_ROW(0x100d, kts_Float3DMat, kts_VectorMap3D),
    KBS_ROW(0x100e, kts_Float3DMatArr, kbs_Object),
    KBS_NAME_ROW(0x100f, kts_Float3DVec, kts_NoClass),
    KBS_ROW(0x1010, kts_Float3DVecArr, kbs_Object),
    KBS_ROW(0x1011, kts_FloatMat, kts_FloatVecArr),
    KBS_NAME_ROW(0x1012, kts_FloatPolygon, kts_Float2DVecArr),
    KBS_ROW(0x1013, kts_FloatRect, kbs_Object),
    KBS_ROW(0x1014, kts_FloatVec, kbs_FloatArr),
    KBS_NAME_ROW(0x1015, kts_Int2DVec, kts_NoClass),
    KBS_ROW(0x1016, kts_Int2DVecArr, kbs_Object),
    KBS_NAME_ROW(0x1017, kts_Int3DVec, kts_NoClass),
    KBS_ROW(0x1018, kts_Int3DVecArr, kbs_Object),
    KBS_NAME_ROW(0x1019, kts_IntPolygon, kts_Int2DVecArr),
    KBS_ROW(0x101a, kts_IntRect, kbs_Object),
    KBS_ROW(0x101b, kts_FloatAlt, kts_VectorMap),
    KBS_NAME_ROW(0x101c, kts_Line, kts_NoClass),
    KBS_ROW(0x101d, kts_FloatVecArr, kts_VectorMap),
    KBS_ROW(0x101e, kts_FloatRectObj, kbs_Object),
    KBS_ROW(0x101f, kts_Float2DAlt, kts_VectorMap2D),
    KBS_ROW(0x1020, kts_Float3DAlt, kts_VectorMap3D),
    KBS_NAME_ROW(0x1021, kts_VectorMap2D, kbs_Object),
    KBS_NAME_ROW(0x1022, kts_VectorMap3D, kbs_Object),
    KBS_NAME_ROW(0x1023, kts_VectorMap, kbs_Object),
    KBS_ROW(0x1024, kts_SparseMat, kts_VectorMap),
    KBS_ROW(0x1025, kts_SparseAlt, kts_VectorMap),
    KBS_ROW(0x1026, kts_CompactVec, kbs_Object),
    KBS_ROW(0x1027, kts_CompactMat, kts_VectorMap),
    KBS_ROW(0x1028, kts_CompactAlt, kts_VectorMap),
    KBS_NAME_ROW(0x1029, kts_ScalarRelation, kbs_Object),
    KBS_ROW(0x102a, kts_Normalizer, kts_VectorMap),
    KBS_ROW(0x102b, kts_VectorMapArr, kts_VectorMap),
    KBS_ROW(0x102c, kts_VectorMap2DArr, kts_VectorMap2D),
    KBS_NAME_ROW(0x102d, kts_ScalarMap, kbs_Object),
    KBS_NAME_ROW(0x102e, kts_VectorRelation, kbs_Object),
    KBS_ROW(0x102f, kts_DoubleVecArr, kts_DoubleVec),
    KBS_ROW(0x1030, kts_DoubleMat, kts_DoubleVecArr),
    KBS_NAME_ROW(0x1031, kts_ScalarOperator, kbs_Object),
};
// The size comes from the rows, so a new row needs no change here. With constinit both objects are
// ready before dynamic initialization starts.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* kts_createObject(uint32_t classId) { return table.create(classId); }

void kts_registerClasses() { table.registerModule(kts_createObject); }

void kts_initModule() {
  static bool started = false;
  // The flag is set before the work begins, so a later call, even one from inside the start of the
  // kernel, returns at once.
  if (std::exchange(started, true)) return;
  kbs_initKernel();
  kts_registerClasses();
}

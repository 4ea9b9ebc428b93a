/*
 * Holds the class table of the image module and makes objects from it by class id. Initialisation
 * runs the two other modules' initialisers, then registers this table together with the function
 * that creates its objects. Repeated calls do nothing.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

// The ids run from 0x4000 to 0x401e without a gap; unused and removed ones keep a row, so the
// others stay in place. KBS_NAME_ROW also serves classes that cannot be created by id, such as
// kim_HistEqualization and the abstract kim_ImageVecMap. Stored objects are identified by class,
// so an id should keep its meaning.
static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x4000, kim_NoClass, kim_NoClass),
    KBS_ROW(0x4001, kim_AbsPhaseImage, kim_Image),
    KBS_NAME_ROW(0x4002, kim_AbsPhsImgArr, kim_ImgPtrArr),
    KBS_NAME_ROW(0x4003, kim_BackgrSuppr, kbs_Object),
    KBS_NAME_ROW(0x4004, kim_NoClass, kim_NoClass),
    KBS_ROW(0x4005, kim_ByteImage, kim_Image),
    KBS_ROW(0x4006, kim_Camera, kbs_Object),
    KBS_NAME_ROW(0x4007, kim_CmplImgArr, kim_ImgPtrArr),
    KBS_ROW(0x4008, kim_ComplexImage, kim_Image),
    KBS_ROW(0x4009, kim_FloatImage, kim_Image),
    KBS_NAME_ROW(0x400a, kim_FltImgArr, kim_ImgPtrArr),
    KBS_NAME_ROW(0x400b, kim_HistEqualization, kbs_Object),
    KBS_NAME_ROW(0x400c, kim_Image, kbs_Object),
    KBS_ROW(0x400d, kim_ImageInfo, kbs_Object),
    KBS_NAME_ROW(0x400e, removed, kim_NoClass),
    KBS_NAME_ROW(0x400f, kim_ImgPtrArr, kim_NoClass),
    KBS_ROW(0x4010, kim_IntImage, kim_Image),
    KBS_NAME_ROW(0x4011, kim_NoClass, kim_NoClass),
    KBS_ROW(0x4012, kim_PyramidalImage, kim_Image),
    KBS_ROW(0x4013, kim_RGBByteImage, kim_Image),
    KBS_NAME_ROW(0x4014, removed, kim_NoClass),
    KBS_ROW(0x4015, kim_SegmLCByteImage, kim_Image),
    KBS_ROW(0x4016, kim_ShortImage, kim_Image),
    KBS_ROW(0x4017, kim_StereoImage, kim_Image),
    KBS_NAME_ROW(0x4018, kim_NoClass, kim_NoClass),
    KBS_ROW(0x4019, kim_ToneDownBckSpp, kim_BackgrSuppr),
    KBS_ROW(0x401a, kim_UVByteImage, kim_Image),
    KBS_NAME_ROW(0x401b, kim_NoClass, kim_NoClass),
    KBS_ROW(0x401c, kim_BoundaryExtractor, kbs_Object),
    KBS_ROW(0x401d, kim_Sep2DConvolution, kbs_Object),
    KBS_NAME_ROW(0x401e, kim_ImageVecMap, kbs_Object),
};
// One descriptor for each row, with the count taken from the table so that a new row needs no
// other change.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* kim_createObject(uint32_t classId) { return table.create(classId); }

void kim_registerModule() { table.registerModule(kim_createObject); }

void kim_initModule() {
  static bool started = false;
  // The flag is set before the other initialisers run, so a call that comes back here from one of
  // them returns at once instead of recursing.
  if (std::exchange(started, true)) return;
  kts_initModule();
  kgr_initModule();
  kim_registerModule();
}

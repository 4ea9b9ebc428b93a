/*
 * Sets up a module's class table, with the numbers 0x2000 to 0x2009, and registers it together
 * with a function that creates objects by class number. Start it through kgr_initModule, which
 * does so once.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x2000, kgr_NoClass, kgr_NoClass),
    KBS_NAME_ROW(0x2001, kgr_Bitmap, kgr_NoClass),
    KBS_NAME_ROW(0x2002, kgr_Bmp, kgr_NoClass),
    KBS_NAME_ROW(0x2003, kgr_Tiff, kgr_NoClass),
    KBS_NAME_ROW(0x2004, kgr_ImageGear, kgr_NoClass),
    KBS_NAME_ROW(0x2005, kgr_Graphics, kbs_Object),
    KBS_NAME_ROW(0x2006, kgr_LTRasterPro, kgr_NoClass),
    KBS_NAME_ROW(0x2007, kgr_Pgm, kgr_NoClass),
    KBS_NAME_ROW(0x2008, kgr_GDIPlus, kgr_NoClass),
    KBS_NAME_ROW(0x2009, kgr_Ppm, kgr_NoClass),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* kgr_createObject(uint32_t classId) { return table.create(classId); }

void kgr_registerModule() { table.registerModule(kgr_createObject); }

void kgr_initModule() {
  static bool started = false;
  // The flag is set before the work, so a repeated or nested call returns at once.
  if (std::exchange(started, true)) return;
  kts_initModule();
  kgr_registerModule();
}

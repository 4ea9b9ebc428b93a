/*
 * Runs the init function of each module once, in a fixed order, when the library is loaded.
 */
#include "api/setup_modules.h"

#include <utility>

#include "kernel/runtime/module_inits.h"

void qmx_setupModules() {
  static bool started = false;
  // Set before the inits run, so a nested call returns at once.
  if (std::exchange(started, true)) return;
  qbs_init();
  qfr_initModule();
  qfh_initModule();
  qpf_initModule();
  qqc_initModule();
  qgc_initModule();
  qlf_initModule();
  qcs_initModule();
  qcf_initModule();
  qfv_initModule();
  qtr_initModule();
}

[[gnu::constructor]] static void setUpAtLoad() { qmx_setupModules(); }

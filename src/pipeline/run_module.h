// For modules that hold other modules.
#pragma once

#include "pipeline/module.h"

// Hands the record through a module, and takes over what comes out, with its approval.
inline void kpi_runModule(kpi_Module& module, kpi_CommonDCR& record) {
  record = module.in(record).out();
}

// The same for the held kpi_Module; an empty reference leaves the record alone.
inline void kpi_runOptionalModule(const kbs_ObjectRef& module, kpi_CommonDCR& record) {
  if (module) kpi_runModule(module.as<kpi_Module>(), record);
}

// Passes forgetFaces on to a module that is held, if there is one.
inline void kpi_forgetFaces(kbs_Object* held) {
  if (auto* module = kbs_maybe<kpi_Module>(held)) module->forgetFaces();
}

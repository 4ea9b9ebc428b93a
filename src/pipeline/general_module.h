// A module that wraps another of any class, so that it can stand where a fixed class is needed.
#pragma once

#include "pipeline/run_module.h"

class kpi_GeneralModule : public kbs_ObjectImpl<kpi_GeneralModule, kpi_Module> {
 public:
  kpi_GeneralModule() { processApprovedOnly = false; }  // the wrapped module decides
  kpi_GeneralModule(const kpi_GeneralModule& other) : kpi_GeneralModule() { *this = other; }
  kpi_GeneralModule& operator=(const kpi_GeneralModule& other);

  krt_TmplPtr<kpi_Module> wrapped;  // null: nothing is done

  // Wraps a copy of the module, or of what a general module wraps. Keeps its own parameters.
  kbs_Object& copy(const kbs_Object& other) override;

  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;
  krt_TmplPtr<kbs_Object> executeWithObjects(const krt_String& command,
                                             kbs_ObjectList& arguments) override;

  void forgetFaces() override { kpi_forgetFaces(wrapped.get()); }
  void resolveRefs() override;
  void clear() override;
  void releaseBuffers() override;
  // The form of the wrapped module.
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 protected:
  void inProcess() override;
  void outProcess() override;
};

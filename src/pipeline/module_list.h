// Modules in a row. A record goes through all of them, or each of them gets a copy of it and the
// best result is kept, by the list's mode. Most model files hold one; lists may hold lists.
#pragma once

#include <vector>

#include "pipeline/module.h"
#include "pipeline/pipeline_enums.h"
#include "pipeline/shared_item.h"

class kpi_ModuleList : public kbs_ObjectImpl<kpi_ModuleList, kpi_Module> {
 public:
  kpi_ModuleList() = default;
  kpi_ModuleList(const kpi_ModuleList& other) : kpi_ModuleList() { *this = other; }
  kpi_ModuleList& operator=(const kpi_ModuleList& other);  // copies of the modules
  ~kpi_ModuleList() override { setModules({}); }

  kpi_ListMode mode = kpi_SEQUENTIAL_PROCESSING;
  kpi_SharedItemManager sharedItemManager;

  int32_t size() const { return int32_t(modules_.size()); }
  kpi_Module& module(int32_t index) const;
  kpi_Module* insert(int32_t index, const kbs_ClassId& moduleClass);  // a new one, at that index

  bool approved() override;  // what the last module says
  int32_t moduleKind() const override { return kind_; }
  void reset() override;
  void forgetFaces() override;
  void setSharedRef(const kgr_GraphicsPtr& target) override;

  // For the one module that knows the command; fatal when there are several.
  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;
  krt_TmplPtr<kbs_Object> executeWithObjects(const krt_String& command,
                                             kbs_ObjectList& arguments) override;
  krt_TmplPtr<kbs_Object> findSharedItem(const kbs_String& name) const override;

  kbs_Object& copy(const kbs_Object& other) override;  // also from a plain list of modules
  void resolveRefs() override;
  void clear() override;  // drops the modules
  void releaseBuffers() override;
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  using Modules = std::vector<krt_TmplPtr<kpi_Module>>;

  void runSequence(size_t begin, size_t end);
  void selectBest(bool stopAtApproval);
  void selectBestAndRepeat();
  kpi_Module* moduleFor(const krt_String& command) const;

  void setModules(Modules modules);
  void updateKind();
  // Both clone or share the modules of the other list.
  void assignAny(const kbs_Object& other, int32_t transferMode);
  void assignList(const kpi_ModuleList& other, int32_t transferMode);
  void readModules(ksm_InStream& in);

  Modules modules_;
  int32_t kind_ = kpi_DATA_PROCESS;
};

#include "pipeline/module.h"

#include <idrel/face.h>

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/paths.h"

qmx_Module::~qmx_Module() = default;

void qmx_Module::in(const qmx_DCR&) const { krt_fatal(); }
qmx_DCR qmx_Module::out() const { krt_fatal(); }

bool qmx_Module::canExecute(const char* command) const { return module().canExecute(command); }

std::intptr_t qmx_Module::execute(const char* command, const void* argument) {
  return module().execute(command, argument);
}

void qmx_GeneralModule::rawInit() { module_ = new kbs_ObjectRef; }

qmx_GeneralModule::qmx_GeneralModule() { rawInit(); }

qmx_GeneralModule::qmx_GeneralModule(const qmx_GeneralModule& other) : qmx_Module(other) {
  rawInit();
  *module_ = *other.module_;
}

qmx_GeneralModule::~qmx_GeneralModule() { delete module_; }

qmx_GeneralModule& qmx_GeneralModule::operator=(const qmx_GeneralModule& other) {
  *module_ = *other.module_;
  return *this;
}

kpi_Module& qmx_GeneralModule::module() { return module_->as<kpi_Module>(); }
const kpi_Module& qmx_GeneralModule::module() const { return module_->as<kpi_Module>(); }

// Asking `module` lets derived classes put another one in its place.
void qmx_GeneralModule::in(const qmx_DCR& record) const {
  const_cast<kpi_Module&>(module()).in(record.dcr());
}

qmx_DCR qmx_GeneralModule::out() const { return qmx_DCR(const_cast<kpi_Module&>(module()).out()); }

void qmx_GeneralModule::read(const char* fileName) {
  kbs_ObjectRef read;
  read.readFromFile(kbs_findFile(fileName, kbs_SEARCH_PATH, krt_READABLE).c_str());
  module_->object = &read.as<kpi_Module>();
}

void qmx_GeneralModule::read(const void* data, unsigned int size) {
  ksm_MemInStream in(data, size, ksm_DETECT);
  kbs_ObjectRef read;
  read.read(in);
  module_->object = &read.as<kpi_Module>();
}

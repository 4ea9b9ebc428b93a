/*
 * Passes calls on to one wrapped module, which it owns as a clone or has read from a stream. A
 * record given to `in` lands in record_ and goes on to the wrapped module; `out` then replaces
 * record_ by what that module hands back. With nothing wrapped, the record comes back as it went
 * in.
 */
#include "pipeline/general_module.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kpi_GeneralModule, kpi_Module);

kpi_GeneralModule& kpi_GeneralModule::operator=(const kpi_GeneralModule& other) {
  // Only the wrapped module is taken over; the module id and the other base parameters stay.
  if (this != &other) wrapped = other.wrapped ? other.wrapped->cloneModule() : nullptr;
  return *this;
}

kbs_Object& kpi_GeneralModule::copy(const kbs_Object& other) {
  // Copies what the other one wraps, so that copying a wrapper doesn't put a wrapper inside a
  // wrapper.
  if (const auto* general = kbs_maybe<kpi_GeneralModule>(&other)) return *this = *general;
  wrapped = kbs_as<kpi_Module>(other).cloneModule();
  return *this;
}

void kpi_GeneralModule::inProcess() {
  if (!wrapped) return;
  // Handed on at each run, since `wrapped` may have been replaced after the target was set here.
  wrapped->setSharedRef(sharedRef());
  wrapped->in(record_);
}

void kpi_GeneralModule::outProcess() {
  if (!wrapped) return;
  wrapped->setSharedRef(sharedRef());
  record_ = wrapped->out();
}

bool kpi_GeneralModule::canExecute(const krt_String& command) const {
  return wrapped && wrapped->canExecute(command);
}

std::intptr_t kpi_GeneralModule::execute(const krt_String& command, const void* argument) {
  // Without a wrapped module the base class answers, and there any command is fatal.
  return wrapped ? wrapped->execute(command, argument) : kpi_Module::execute(command, argument);
}

krt_TmplPtr<kbs_Object> kpi_GeneralModule::executeWithObjects(const krt_String& command,
                                                              kbs_ObjectList& arguments) {
  return wrapped ? wrapped->executeWithObjects(command, arguments)
                 : kpi_Module::executeWithObjects(command, arguments);
}

void kpi_GeneralModule::resolveRefs() {
  if (wrapped) wrapped->resolveRefs();
}

void kpi_GeneralModule::clear() {
  wrapped = nullptr;
  kpi_Module::clear();
}

void kpi_GeneralModule::releaseBuffers() {
  if (wrapped) wrapped->releaseBuffers();
}

ksm_OutStream& kpi_GeneralModule::write(ksm_OutStream& out) const {
  // Nothing of the wrapper itself is written, so its own parameters are lost in a file.
  return wrapped ? wrapped->write(out) : out;
}

ksm_InStream& kpi_GeneralModule::read(ksm_InStream& in) {
  // Held here until `wrapped` has its own reference.
  const krt_TmplPtr<kbs_Object> object = kbs_readObject(in);
  wrapped = object ? &kbs_as<kpi_Module>(*object) : nullptr;
  return in;
}

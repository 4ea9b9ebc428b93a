/*
 * The common frame of all modules: `in` stores the record and calls inProcess, `out` calls
 * outProcess and hands the record back. Derived classes fill in those two steps. Commands and
 * shared items have defaults here for modules that know none, and `fields` stores the common
 * parameters, also reading their older forms.
 */
#include "pipeline/module.h"

#include "kernel/basic/object_list.h"
#include "kernel/basic/version.h"
#include "kernel/runtime/messages.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kpi_Module, kbs_Object);

kpi_Module& kpi_Module::operator=(const kpi_Module& other) {
  // The owner is left out because a copy stands in no list until one takes it in and sets it.
  moduleId = other.moduleId;
  processApprovedOnly = other.processApprovedOnly;
  auxiliaryRef = other.auxiliaryRef;
  sharedRef_ = other.sharedRef_;
  return *this;
}

kpi_Module& kpi_Module::in(const kpi_CommonDCR& record) {
  // Stored even when the work is skipped, so `out` hands back this record and not the one before.
  record_ = record;
  if (record_.approved() || !processApprovedOnly) inProcess();
  return *this;
}

kpi_CommonDCR kpi_Module::out() {
  outProcess();
  // The copy comes first; otherwise the caller would lose the approval that the next line takes
  // back.
  const kpi_CommonDCR result = dcr();
  dcr().setApproved(false);
  return result;
}

bool kpi_Module::canExecute(const krt_String&) const { return false; }

// Callers that aren't sure of a command ask canExecute first.
std::intptr_t kpi_Module::execute(const krt_String&, const void*) { krt_fatal(); }

krt_TmplPtr<kbs_Object> kpi_Module::executeWithObjects(const krt_String&, kbs_ObjectList&) {
  krt_fatal();
}

krt_TmplPtr<kbs_Object> kpi_Module::findSharedItem(const kbs_String& name) const {
  // Each list looks among its own items and then asks its owner in the same way, up to the
  // outermost.
  return owner ? owner->findSharedItem(name) : nullptr;
}

krt_TmplPtr<kpi_Module> kpi_Module::cloneModule() const {
  const krt_TmplPtr<kbs_Object> copy = clone();
  return &kbs_as<kpi_Module>(*copy);
}

void kpi_Module::fields(kbs_FieldIo& io) {
  io.text("\n");
  // Text without this line holds no common parameters. Nothing is read then, and the module takes
  // every record.
  if (io.reading() && io.isText() && !io.in().peekKeyword("kpi_Module version =")) {
    moduleId = 0;
    processApprovedOnly = false;
    return;
  }
  const kbs_Version newest(201);
  kbs_Version version = newest;
  io("kpi_Module version =    ", version);
  newest.check(version);
  io("module id =             ", moduleId);
  // Version 201 stores the flag, earlier ones two masks. Writing uses the newest version, so
  // readMasks runs only on reading.
  if (version.value > 200)
    io("process approved only = ", processApprovedOnly);
  else
    readMasks(io);
}

// Modules once chose their records by masks of status flags.
void kpi_Module::readMasks(kbs_FieldIo& io) {
  // Bits 1 to 30. An input mask of 4 brings a warning, one of 0x80000000 doesn't. For the output
  // mask any bit does, and reading goes on in each case.
  constexpr uint32_t unsupportedInputBits = 0x7FFFFFFE;
  kbs_Flags input, output;
  io("input process mask =", input);
  io("output process mask =", output);
  processApprovedOnly = input.word & kbs_APPROVED;
  const auto warn = [&](const char* which, uint32_t mask) {
    const char* file = io.in().fileName();
    krt_warning(
        "ksm_InStream& kpi_Module::read( ksm_InStream& inA ): module %s reading file %s\n"
        "incompatible bits in %s mask '%lx'",
        classId().name, file ? file : "", which, (unsigned long)(mask));
  };
  if (input.word & unsupportedInputBits) warn("inprocess", input.word);
  if (output.word != 0) warn("outprocess", output.word);
}

void kpi_Module::endComment(kbs_FieldIo& io) const {
  io.text("#### END OF ");
  io.text(classId().name);
  io.text(" ####\n");
}

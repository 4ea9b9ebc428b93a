/*
 * Runs a row of modules on one record. What the first and last modules are decides the way: a list
 * that starts with a source works in `out`, where the first module supplies the record, the others
 * work in `in`. A list that is neither source nor sink either chains its modules or lets them
 * compete by confidence, as its mode says. Other calls are passed on to the modules, and commands
 * go to the one that knows them. Changes of the row go through `insert` or setModules, which keep
 * the owners right.
 */
#include "pipeline/module_list.h"

#include <limits>

#include "image/image_info.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/general_module.h"
#include "pipeline/run_module.h"

KBS_CLASS(kpi_ModuleList, kpi_Module);

namespace {

// Below any finite confidence, negative ones too, so the first result with one is taken.
// numeric_limits::min() wouldn't do, being the smallest positive value.
constexpr float lowest = std::numeric_limits<float>::lowest();

// A picture in which nothing was found may come without one.
float confidenceOf(const kpi_CommonDCR& record) {
  return record.hasConfidence() ? record.confidence() : 0;
}

// The confidence may stand in two places, as an item and in the image information, and both must
// go.
void forgetConfidence(kpi_CommonDCR& record) {
  record.items().remove(kpi_CONFIDENCE);
  if (auto* info = record.find<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO)) info->confidence = 0;
}

}  // namespace

kpi_Module& kpi_ModuleList::module(int32_t index) const {
  krt_require(index >= 0 && index < size());
  return *modules_[size_t(index)];
}

kpi_Module* kpi_ModuleList::insert(int32_t index, const kbs_ClassId& moduleClass) {
  // An index equal to the size appends.
  krt_require(index >= 0 && index <= size() && moduleClass.isKindOf(kpi_Module::descriptor()));
  // Takes over the reference that comes with a new object, so it isn't counted twice.
  const krt_TmplPtr<kbs_Object> made = krt_adopt(moduleClass.createObject());
  kpi_Module* module = &kbs_as<kpi_Module>(*made);
  module->owner = this;
  modules_.insert(modules_.begin() + index, module);
  updateKind();
  return module;
}

// The old owners are cleared before the new ones are set, so a module that is in both rows ends up
// owned. A module that another list has taken since keeps that list as its owner.
void kpi_ModuleList::setModules(Modules modules) {
  for (const auto& module : modules_)
    if (module->owner == this) module->owner = nullptr;  // somebody else may keep it
  modules_ = std::move(modules);
  for (const auto& module : modules_) module->owner = this;
}

// A source in front outweighs a sink at the end. Lists report their own kind, so a list that
// begins with a source list is a source as well.
void kpi_ModuleList::updateKind() {
  kind_ = kpi_DATA_PROCESS;
  if (modules_.empty()) return;
  if (modules_.front()->moduleKind() == kpi_DATA_SOURCE)
    kind_ = kpi_DATA_SOURCE;
  else if (modules_.back()->moduleKind() == kpi_DATA_SINK)
    kind_ = kpi_DATA_SINK;
}

// ---- Running ----

void kpi_ModuleList::inProcess() {
  if (modules_.empty()) return;
  // An approved record brings a new picture; any other one asks for the next face. A finder that an
  // earlier module keeps from seeing the new picture must not go on with the last one.
  if (record_.approved()) forgetFaces();
  if (kind_ == kpi_DATA_SINK) {
    runSequence(0, modules_.size() - 1);
    // The sink only receives; record_ stays as the modules before it left it.
    modules_.back()->in(record_);
    return;
  }
  krt_require(kind_ == kpi_DATA_PROCESS);  // a source is only asked for output
  switch (mode) {
    case kpi_SEQUENTIAL_PROCESSING:
      return runSequence(0, modules_.size());
    case kpi_SELECT_HIGHEST_CONFIDENCE:
      return selectBest(false);
    case kpi_SELECT_FIRST_APPROVAL:
      return selectBest(true);
    case kpi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT:
      return selectBestAndRepeat();
  }
  krt_fatal();
}

void kpi_ModuleList::outProcess() {
  // In a processing list the work was done in `in`, and record_ already holds the result.
  if (modules_.empty() || kind_ == kpi_DATA_PROCESS) return;
  krt_require(kind_ == kpi_DATA_SOURCE);
  record_ = modules_.front()->out();
  // Starts at 1, since the first module has just supplied the record.
  runSequence(1, modules_.size());
}

void kpi_ModuleList::runSequence(size_t begin, size_t end) {
  // All work on the same record_, so each module sees what those before it left.
  for (size_t i = begin; i < end; ++i) kpi_runModule(*modules_[i], record_);
}

// Each module gets a copy of the record. Both records keep their objects, whose memory the next
// copy uses again; other items that earlier modules left there stay, but not their confidence. The
// application sees the face that the modules go by, or none.
void kpi_ModuleList::selectBest(bool stopAtApproval) {
  kpi_CommonDCR work, best;
  float bestConfidence = lowest;
  const auto copy = [](kpi_CommonDCR& target, const kpi_CommonDCR& source) {
    // Otherwise a module that sets no confidence could be judged by the one an earlier module left
    // in the reused record. The source's own confidence, if it has one, comes in with the copy.
    forgetConfidence(target);
    target.deepCopy(source);
    target.copyFacade(source);
  };
  for (const auto& module : modules_) {
    copy(work, record_);
    kpi_runModule(*module, work);
    // When no module approves, this is never taken and the highest confidence decides in this mode
    // too.
    if (stopAtApproval && work.approved()) {
      // May share the objects of `work`, as the loop ends here and nothing overwrites them.
      best = work;
      break;
    }
    const float confidence = confidenceOf(work);
    // Of equal results the last wins: confidences of 0.4, 0.7 and 0.7 keep the third. A result
    // without confidence counts as 0.
    if (confidence >= bestConfidence) {
      copy(best, work);
      bestConfidence = confidence;
    }
  }
  record_ = best;
}

// Keeps no results, but runs the winner again. It runs copies of the modules, one at a time.
void kpi_ModuleList::selectBestAndRepeat() {
  kpi_GeneralModule candidate;
  const auto become = [&](const kpi_Module& module) {
    // `copy` leaves the wrapper's own parameters alone, so the auxiliary object has to be carried
    // over separately.
    candidate.copy(module);
    candidate.auxiliaryRef = module.auxiliaryRef;
  };
  kpi_CommonDCR work;
  float bestConfidence = lowest;
  size_t winner = 0;
  for (size_t i = 0; i < modules_.size(); ++i) {
    become(*modules_[i]);
    // A deep copy, since modules write into the items they share with the caller; record_ must
    // stay clean for the other candidates and the final run.
    work.deepCopy(record_);
    const float confidence = confidenceOf(candidate.in(work).out());
    // Of equal results the first wins here: 0.4, 0.7 and 0.7 give index 1.
    if (confidence > bestConfidence) {
      bestConfidence = confidence;
      winner = i;
    }
  }
  // A fresh clone, so the final run starts without anything left from the trial. inProcess has
  // ruled out an empty list, so index 0 is valid even if no confidence was higher than the start
  // value.
  become(*modules_[winner]);
  kpi_runModule(candidate, record_);
}

// ---- What is passed on to the modules ----

bool kpi_ModuleList::approved() {
  // An empty list has just its own record to go by.
  return modules_.empty() ? kpi_Module::approved() : modules_.back()->approved();
}

void kpi_ModuleList::reset() {
  for (const auto& module : modules_) module->reset();
}

void kpi_ModuleList::forgetFaces() {
  for (const auto& module : modules_) module->forgetFaces();
}

void kpi_ModuleList::setSharedRef(const kgr_GraphicsPtr& target) {
  kpi_Module::setSharedRef(target);
  for (const auto& module : modules_) module->setSharedRef(target);
}

void kpi_ModuleList::resolveRefs() {
  for (const auto& module : modules_) module->resolveRefs();
  sharedItemManager.resolveRefs();
}

void kpi_ModuleList::releaseBuffers() {
  for (const auto& module : modules_) module->releaseBuffers();
}

kpi_Module* kpi_ModuleList::moduleFor(const krt_String& command) const {
  kpi_Module* found = nullptr;
  for (const auto& module : modules_) {
    if (!module->canExecute(command)) continue;
    // The search goes on after a find so that a second module that knows the command is noticed
    // before either one runs it.
    krt_require(!found);
    found = module.get();
  }
  return found;
}

bool kpi_ModuleList::canExecute(const krt_String& command) const {
  for (const auto& module : modules_)
    if (module->canExecute(command)) return true;
  return false;
}

std::intptr_t kpi_ModuleList::execute(const krt_String& command, const void* argument) {
  kpi_Module* module = moduleFor(command);
  return module ? module->execute(command, argument) : kpi_Module::execute(command, argument);
}

krt_TmplPtr<kbs_Object> kpi_ModuleList::executeWithObjects(const krt_String& command,
                                                           kbs_ObjectList& arguments) {
  kpi_Module* module = moduleFor(command);
  return module ? module->executeWithObjects(command, arguments)
                : kpi_Module::executeWithObjects(command, arguments);
}

krt_TmplPtr<kbs_Object> kpi_ModuleList::findSharedItem(const kbs_String& name) const {
  const int32_t index = sharedItemManager.indexOf(name);
  // The list's own items come first, so an inner list can hide an item that an outer one offers
  // under the same name.
  if (index < 0) return kpi_Module::findSharedItem(name);
  return sharedItemManager.items.elementAs<kpi_SharedItem>(index).sharedRef.object;
}

// ---- Copying ----

// The new modules are complete before the old ones go: the source may be among them.
kpi_ModuleList& kpi_ModuleList::operator=(const kpi_ModuleList& other) {
  if (this != &other) assignList(other, kbs_CLONE);
  return *this;
}

void kpi_ModuleList::assignList(const kpi_ModuleList& other, int32_t transferMode) {
  Modules modules;
  // When shared, the modules themselves go into this list, and setModules then makes it their
  // owner.
  for (const auto& module : other.modules_)
    modules.push_back(transferMode == kbs_SHARE ? module : module->cloneModule());
  kpi_Module::operator=(other);
  mode = other.mode;
  sharedItemManager.items.assign(other.sharedItemManager.items, transferMode);
  setModules(std::move(modules));
  updateKind();
}

kbs_Object& kpi_ModuleList::copy(const kbs_Object& other) {
  if (this != &other) assignAny(other, kbs_CLONE);
  return *this;
}

void kpi_ModuleList::assignAny(const kbs_Object& other, int32_t transferMode) {
  if (const auto* list = kbs_maybe<kpi_ModuleList>(&other)) return assignList(*list, transferMode);
  krt_require(other.isKindOf(kbs_ObjectFList::descriptor()) ||
              other.isKindOf(kbs_ObjectList::descriptor()));
  const auto& collection = kbs_as<kbs_ObjectCollection>(other);
  Modules modules;
  for (int32_t i = 0; i < collection.size(); ++i) {
    const krt_TmplPtr<kbs_Object> element = collection.elementPtr(i);
    // Elements that aren't modules are left out.
    if (auto* module = kbs_maybe<kpi_Module>(element.get()))
      modules.push_back(transferMode == kbs_SHARE ? module : module->cloneModule());
  }
  // A plain collection has no mode or parameters to take over. Its modules run in a row, and
  // unapproved records get in too, since those ask for the next face.
  mode = kpi_SEQUENTIAL_PROCESSING;
  processApprovedOnly = false;
  setModules(std::move(modules));
  updateKind();
}

void kpi_ModuleList::clear() {
  kpi_Module::clear();
  // Goes through setModules so that modules somebody else keeps don't point back to this list.
  setModules({});
}

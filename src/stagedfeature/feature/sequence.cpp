/*
 * Forwards the calls on a sequence to its elements. Evaluation runs through the active leading
 * elements only and hands one opinion from each to the next, while changes of pose, validation and
 * the footprint cover inactive elements too. setActiveStages() turns a stage count for the whole
 * cascade into a number of active elements and a limit within the last of them.
 */
#include "stagedfeature/feature/sequence.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_Sequence, qsf_FeatureSequence<qcf_ColourFamily>);
KBS_CLASS(qlf_Sequence, qsf_FeatureSequence<qlf_GreyFamily>);

template <class Family>
int32_t qsf_FeatureSequence<Family>::translationMargin() const {
  return arr.size() > 0 ? element(0).translationMargin() : 1;
}

template <class Family>
int32_t qsf_FeatureSequence<Family>::patchWidth() const {
  return arr.size() > 0 ? element(0).patchWidth() : 0;
}

template <class Family>
int32_t qsf_FeatureSequence<Family>::patchHeight() const {
  return arr.size() > 0 ? element(0).patchHeight() : 0;
}

// Inactive elements count as well, so the result does not depend on activeSize.
template <class Family>
qsf_Footprint qsf_FeatureSequence<Family>::footprint() const {
  qsf_Footprint largest;
  for (int32_t i = 0; i < arr.size(); ++i) largest.include(element(i).footprint());
  return largest;
}

// An empty sequence has no pose to refer to, so asking for it is fatal, whereas the sizes above
// have defaults.
template <class Family>
const typename Family::Specs& qsf_FeatureSequence<Family>::specs() const {
  krt_require(arr.size() > 0);
  return element(arr.size() - 1).specs();
}

template <class Family>
void qsf_FeatureSequence<Family>::setSpecs(const Specs& specs) {
  krt_require(arr.size() > 0);
  for (int32_t i = 0; i < arr.size(); ++i) element(i).setSpecs(specs);
}

// `count` points to a virtual method, so each element answers with its own override. The sum is
// unsigned so that an overflow wraps around instead of being undefined.
template <class Family>
int32_t qsf_FeatureSequence<Family>::sumOver(int32_t elements,
                                             int32_t (Feature::*count)() const) const {
  uint32_t sum = 0;
  for (int32_t i = 0; i < elements; ++i) sum += uint32_t((element(i).*count)());
  return int32_t(sum);
}

template <class Family>
int32_t qsf_FeatureSequence<Family>::recordCount() const {
  return sumOver(arr.size(), &Feature::recordCount);
}

template <class Family>
int32_t qsf_FeatureSequence<Family>::stageCount() const {
  return sumOver(arr.size(), &Feature::stageCount);
}

template <class Family>
int32_t qsf_FeatureSequence<Family>::activeStages() const {
  // Here -1 stands for all elements; other values are clamped to the size of the array.
  return sumOver(activeSize == -1 ? arr.size() : activeElements(), &Feature::activeStages);
}

// With elements of 5, 10 and 20 stages, a count of 12 activates the first fully and leaves 7 for
// the second, so activeSize becomes 2 and the result is 7. A count of 15 fills both exactly and
// returns their sum through activeStages(). A count of 100 activates everything and returns 35.
template <class Family>
int32_t qsf_FeatureSequence<Family>::setActiveStages(int32_t count) {
  krt_require(count >= 1 && arr.size() > 0);
  activeSize = 0;
  for (int32_t missing = count; missing > 0 && activeSize < arr.size();) {
    Feature& feature = element(activeSize++);
    // activeSize already includes this element, so it is evaluated up to its limit. The elements
    // behind it keep their own limits but are not reached.
    if (missing < feature.stageCount()) return feature.setActiveStages(missing);
    feature.activateAllStages();
    missing -= feature.stageCount();
  }
  return activeStages();
}

template <class Family>
void qsf_FeatureSequence<Family>::activateAllStages() {
  for (int32_t i = 0; i < arr.size(); ++i) element(i).activateAllStages();
  activeSize = arr.size();
}

template <class Family>
void qsf_FeatureSequence<Family>::validate() const {
  for (int32_t i = 0; i < arr.size(); ++i) element(i).validate();
}

// Adds up all active elements without looking at verdicts, so an element counts even where
// evaluate() would have stopped before it.
template <class Family>
float qsf_FeatureSequence<Family>::activity(const Patch& patch) const {
  float sum = 0;
  for (int32_t i = 0; i < activeElements(); ++i) sum += element(i).activity(patch);
  return sum;
}

template <class Family>
int32_t qsf_FeatureSequence<Family>::evaluate(const Patch& patch, Opinion& opinion) const {
  // Only `passed` leads on to the next element; any other verdict is final and stays in the
  // opinion.
  for (int32_t i = 0; i < activeElements(); ++i)
    if (element(i).evaluate(patch, opinion) != qsf_Verdict::passed) break;
  return opinion.status;
}

template <class Family>
int32_t qsf_FeatureSequence<Family>::evaluate(const Patch& patch, float invDev,
                                              Opinion& opinion) const {
  for (int32_t i = 0; i < activeElements(); ++i)
    if (element(i).evaluate(patch, invDev, opinion) != qsf_Verdict::passed) break;
  return opinion.status;
}

template <class Family>
int32_t qsf_FeatureSequence<Family>::evaluate(const Patch& patch) const {
  // The opinion must be reset first: its status is the result when no element is active.
  Opinion opinion;
  opinion.reset();
  return evaluate(patch, opinion);
}

template <class Family>
int32_t qsf_FeatureSequence<Family>::evaluate(const Patch& patch, float invDev) const {
  Opinion opinion;
  opinion.reset();
  return evaluate(patch, invDev, opinion);
}

// Turns inactive elements too, so that they still match the others when they are activated later.
template <class Family>
void qsf_FeatureSequence<Family>::rotate(float degrees) {
  for (int32_t i = 0; i < arr.size(); ++i) element(i).rotate(degrees);
}

template <class Family>
void qsf_FeatureSequence<Family>::mirror(float axis) {
  for (int32_t i = 0; i < arr.size(); ++i) element(i).mirror(axis);
}

template <class Family>
void qsf_FeatureSequence<Family>::sequenceFields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("arr = ", arr);
  // Stored as it is and not compared with the array; activeElements() clamps it at each use.
  io("active size = ", activeSize);
}

// The header declares both instantiations extern, so their code has to come from here, after the
// definitions of all members.
template class qsf_FeatureSequence<qcf_ColourFamily>;
template class qsf_FeatureSequence<qlf_GreyFamily>;

#include "stagedfeature/feature/sequence.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_Sequence, FeatureSequence<ColourFamily>);
KBS_CLASS(qlf_Sequence, FeatureSequence<GreyFamily>);

template <class Family>
int32_t FeatureSequence<Family>::translationMargin() const {
  return arr.size() > 0 ? element(0).translationMargin() : 1;
}

template <class Family>
int32_t FeatureSequence<Family>::patchWidth() const {
  return arr.size() > 0 ? element(0).patchWidth() : 0;
}

template <class Family>
int32_t FeatureSequence<Family>::patchHeight() const {
  return arr.size() > 0 ? element(0).patchHeight() : 0;
}

template <class Family>
Footprint FeatureSequence<Family>::footprint() const {
  Footprint largest;
  for (int32_t i = 0; i < arr.size(); ++i) largest.include(element(i).footprint());
  return largest;
}

template <class Family>
const typename Family::Specs& FeatureSequence<Family>::specs() const {
  krt_require(arr.size() > 0);
  return element(arr.size() - 1).specs();
}

template <class Family>
void FeatureSequence<Family>::setSpecs(const Specs& specs) {
  krt_require(arr.size() > 0);
  for (int32_t i = 0; i < arr.size(); ++i) element(i).setSpecs(specs);
}

template <class Family>
int32_t FeatureSequence<Family>::sumOver(int32_t elements,
                                         int32_t (Feature::*count)() const) const {
  uint32_t sum = 0;
  for (int32_t i = 0; i < elements; ++i) sum += uint32_t((element(i).*count)());
  return int32_t(sum);
}

template <class Family>
int32_t FeatureSequence<Family>::recordCount() const {
  return sumOver(arr.size(), &Feature::recordCount);
}

template <class Family>
int32_t FeatureSequence<Family>::stageCount() const {
  return sumOver(arr.size(), &Feature::stageCount);
}

template <class Family>
int32_t FeatureSequence<Family>::activeStages() const {
  return sumOver(activeSize == -1 ? arr.size() : activeElements(), &Feature::activeStages);
}

template <class Family>
int32_t FeatureSequence<Family>::setActiveStages(int32_t count) {
  krt_require(count >= 1 && arr.size() > 0);
  activeSize = 0;
  for (int32_t missing = count; missing > 0 && activeSize < arr.size();) {
    Feature& feature = element(activeSize++);
    if (missing < feature.stageCount()) return feature.setActiveStages(missing);
    feature.activateAllStages();
    missing -= feature.stageCount();
  }
  return activeStages();
}

template <class Family>
void FeatureSequence<Family>::activateAllStages() {
  for (int32_t i = 0; i < arr.size(); ++i) element(i).activateAllStages();
  activeSize = arr.size();
}

template <class Family>
void FeatureSequence<Family>::validate() const {
  for (int32_t i = 0; i < arr.size(); ++i) element(i).validate();
}

template <class Family>
float FeatureSequence<Family>::activity(const Patch& patch) const {
  float sum = 0;
  for (int32_t i = 0; i < activeElements(); ++i) sum += element(i).activity(patch);
  return sum;
}

template <class Family>
int32_t FeatureSequence<Family>::evaluate(const Patch& patch, Opinion& opinion) const {
  for (int32_t i = 0; i < activeElements(); ++i)
    if (element(i).evaluate(patch, opinion) != Verdict::passed) break;
  return opinion.status;
}

template <class Family>
int32_t FeatureSequence<Family>::evaluate(const Patch& patch, float invDev,
                                          Opinion& opinion) const {
  for (int32_t i = 0; i < activeElements(); ++i)
    if (element(i).evaluate(patch, invDev, opinion) != Verdict::passed) break;
  return opinion.status;
}

template <class Family>
int32_t FeatureSequence<Family>::evaluate(const Patch& patch) const {
  Opinion opinion;
  opinion.reset();
  return evaluate(patch, opinion);
}

template <class Family>
int32_t FeatureSequence<Family>::evaluate(const Patch& patch, float invDev) const {
  Opinion opinion;
  opinion.reset();
  return evaluate(patch, invDev, opinion);
}

template <class Family>
void FeatureSequence<Family>::rotate(float degrees) {
  for (int32_t i = 0; i < arr.size(); ++i) element(i).rotate(degrees);
}

template <class Family>
void FeatureSequence<Family>::mirror(float axis) {
  for (int32_t i = 0; i < arr.size(); ++i) element(i).mirror(axis);
}

template <class Family>
void FeatureSequence<Family>::sequenceFields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("arr = ", arr);
  io("active size = ", activeSize);
}

template class FeatureSequence<ColourFamily>;
template class FeatureSequence<GreyFamily>;

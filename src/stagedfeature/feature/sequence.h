// Features in a row that act as one long cascade: each adds to the same verdict, and the first
// that rejects or accepts the patch ends the run.
#pragma once

#include "kernel/basic/object_arr.h"
#include "stagedfeature/feature/feature.h"

template <class Family>
class qsf_FeatureSequence : public Family::Feature {
 public:
  using Feature = typename Family::Feature;
  using Patch = typename Family::Patch;
  using Opinion = typename Family::Opinion;
  using Specs = typename Family::Specs;

  kbs_ObjectArr arr;
  int32_t activeSize = 0;  // So many leading elements are evaluated.

  int32_t activeElements() const { return std::clamp(activeSize, 0, arr.size()); }
  Feature& element(int32_t i) const { return arr[i].template as<Feature>(); }

  // Margin and patch size are those of the first element, the pose is that of the last.
  int32_t translationMargin() const override;
  int32_t patchWidth() const override;
  int32_t patchHeight() const override;
  qsf_Footprint footprint() const override;
  const Specs& specs() const override;
  void setSpecs(const Specs& specs) override;

  int32_t recordCount() const override;
  int32_t stageCount() const override;
  int32_t activeStages() const override;
  // Counts through all elements, and must be at least 1. When that cuts an element short, the
  // result is what remains of that element.
  int32_t setActiveStages(int32_t count) override;
  void activateAllStages() override;
  void validate() const override;

  float activity(const Patch& patch) const override;
  // Without an active element the status stays as it is; the forms without an opinion reject.
  int32_t evaluate(const Patch& patch, Opinion& opinion) const override;
  int32_t evaluate(const Patch& patch) const override;
  int32_t evaluate(const Patch& patch, float invDev) const override;
  int32_t evaluate(const Patch& patch, float invDev, Opinion& opinion) const override;

  void rotate(float degrees) override;
  void mirror(float axis) override;

 protected:
  void sequenceFields(kbs_FieldIo& io);

 private:
  int32_t sumOver(int32_t elements, int32_t (Feature::*count)() const) const;
};

extern template class qsf_FeatureSequence<qcf_ColourFamily>;
extern template class qsf_FeatureSequence<qlf_GreyFamily>;

class qcf_Sequence : public kbs_ObjectImpl<qcf_Sequence, qsf_FeatureSequence<qcf_ColourFamily>> {
 public:
  void fields(kbs_FieldIo& io) { sequenceFields(io); }
};

class qlf_Sequence : public kbs_ObjectImpl<qlf_Sequence, qsf_FeatureSequence<qlf_GreyFamily>> {
 public:
  void fields(kbs_FieldIo& io) { sequenceFields(io); }
};

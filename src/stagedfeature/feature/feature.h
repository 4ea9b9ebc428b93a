// A staged classifier of patches, as detectors, sequences and trees see it. An operation that a
// kind does not override is fatal, unless its default is named here.
#pragma once

#include "kernel/runtime/convert.h"
#include "stagedfeature/feature/opinion.h"
#include "stagedfeature/feature/patch.h"
#include "stagedfeature/feature/specs.h"

template <class Family>
class qsf_FeatureInterface : public kbs_Object {
 public:
  using Patch = typename Family::Patch;
  using Opinion = typename Family::Opinion;
  using Specs = typename Family::Specs;

  // The step in pixels at which a scan misses nothing: twice the tolerated translation.
  virtual int32_t translationMargin() const {
    return krt_toInt32(std::floor(2.0 * specs().transDev));
  }
  virtual int32_t patchWidth() const { krt_fatal(); }
  virtual int32_t patchHeight() const { krt_fatal(); }
  // Callers must leave this much room in the image. It is the patch size by default; a kind that
  // holds other features answers for the largest of them.
  virtual qsf_Footprint footprint() const { return {patchWidth(), patchHeight()}; }

  virtual int32_t recordCount() const { krt_fatal(); }
  virtual int32_t stageCount() const { krt_fatal(); }
  virtual int32_t activeStages() const { krt_fatal(); }  // those that an evaluation runs
  virtual void reservedOperation() { krt_fatal(); }
  virtual const Specs& specs() const { krt_fatal(); }
  virtual void setSpecs(const Specs&) { krt_fatal(); }
  virtual int32_t setActiveStages(int32_t /*count*/) { krt_fatal(); }  // at most all of them
  virtual void activateAllStages() { krt_fatal(); }
  virtual void validate() const { krt_fatal(); }  // fatal when a record lies outside the patch

  // The sum over the records of all active stages; no threshold is tested.
  virtual float activity(const Patch& patch) const = 0;

  // Runs the active stages and returns the new status. The opinion is not reset: activity,
  // confidence and the two counts of stages go on from what it holds.
  virtual int32_t evaluate(const Patch& patch, Opinion& opinion) const = 0;
  virtual int32_t evaluate(const Patch& patch) const {
    Opinion opinion;
    return evaluate(patch, opinion);
  }
  // For callers that know 1 / deviation of the patch already. The defaults make no use of it.
  virtual int32_t evaluate(const Patch& patch, float /*invDev*/) const { return evaluate(patch); }
  virtual int32_t evaluate(const Patch& patch, float /*invDev*/, Opinion& opinion) const {
    return evaluate(patch, opinion);
  }

  // Afterwards the feature judges a turned or mirrored patch as it judged the plain one. Degrees
  // are a multiple of 90 from -270 to 270. Axis 0 exchanges left and right, 90 top and bottom.
  virtual void rotate(float degrees) = 0;
  virtual void mirror(float axis) = 0;

  // Keeps `count` stages, but at least one: without any, every window would get the same verdict.
  void keepStages(int64_t count) {
    setActiveStages(int32_t(std::clamp<int64_t>(count, 1, INT32_MAX)));
  }
};

class qcf_Feature : public kbs_ObjectImpl<qcf_Feature, qsf_FeatureInterface<qcf_ColourFamily>> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any colour feature
};

class qlf_Feature : public kbs_ObjectImpl<qlf_Feature, qsf_FeatureInterface<qlf_GreyFamily>> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any grey feature
};

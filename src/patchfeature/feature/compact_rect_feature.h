// A rectangle feature in fixed point. It judges only windows of integral images, and only those
// whose standard deviation is at least 1.
#pragma once

#include "kernel/basic/number_arrs.h"
#include "kernel/runtime/wide.h"
#include "patchfeature/feature/turnable_feature.h"

class kbs_ObjectArr;
class kbs_ObjectRef;
class qpf_RectFeature;

class qpf_CompactRectFeature : public kbs_ObjectImpl<qpf_CompactRectFeature, qpf_TurnableFeature> {
 public:
  qpf_CompactRectFeature() = default;
  explicit qpf_CompactRectFeature(const qpf_Feature& other) { copy(other); }

  int32_t tblSize = 0;
  // The whole cascade, in the order of its evaluation:
  //   the factor of the inverse deviation (16384 is 1), the number of stages;
  //   for each stage: the number of weak classifiers;
  //     for each of them: the number of rectangles;
  //       for each rectangle: x, y, width, height, weight (1024 is 1);
  //     then its offset (1024 is one bin) and its table.
  // The tables include the thresholds, so a stage fails when the running sum is negative.
  kbs_ShortArr data;
  float actAdjust = 0;  // from the unit of the tables to that of activities

  // Fatal when the feature has no stage, or when one of its numbers doesn't fit into a word.
  void convert(const qpf_RectFeature& source);
  kbs_Object& copy(const kbs_Object& other) override;  // converts a qpf_RectFeature

  float integralActivity(const uint32_t* window, int32_t stride, float invDev) const override;
  void integralActivities(const qpf_WindowList& list, float* activities) const override;

  void fields(kbs_FieldIo& io);

 private:
  // Places in `data`, and in the words of a rectangle.
  enum { FACTOR_SCALE, STAGE_COUNT, FIRST_STAGE };
  enum { X, Y, WIDTH, HEIGHT, WEIGHT, RECT_WORDS };
  static constexpr int32_t weightUnit = 1024;
  static constexpr int32_t factorUnit = 16384;
  static constexpr int32_t binShift = 24;  // the product of both units

  class Encoder;

  template <class Visit>
  void forEachRect(const Visit& visit);
  template <class L, class Survivors>
  KRT_INLINE void stagesInLanes(Survivors& windows, int32_t stride) const;
  void transform(Transform how) override;  // fatal without data
  void checkModel();
};

// Replaces every rectangle feature of the array by its compact form, and tells whether there was
// one.
bool qpf_compactElements(kbs_ObjectArr& features);
// The same for the feature or the array that is held, if any. Fatal for what is neither an array
// nor one of the two kinds of rectangle features.
bool qpf_compactHeld(kbs_ObjectRef& features);

// A feature that states its arithmetic once, for one window and for a vector of windows:
//
//   template <class Word> KRT_INLINE auto score(qbf_Columns<Word> columns) const;
//
// That returns a float for each lane. The feature's source defines it and ends with
// QBF_FEATURE_CLASS (lane_feature_class.h).
#pragma once

#include "bitfeature/feature/feature.h"
#include "kernel/runtime/wide.h"

template <class Word>
class qbf_Columns;

template <class Self, class Base>
class qbf_LaneFeature : public kbs_ObjectImpl<Self, Base> {
 public:
  float activity(const uint32_t* words) const final;
  void activities(const qbf_Windows& windows, float* out) const final;
};

// A feature that stores its patch size itself.
class qbf_SizedFeature : public qbf_Feature {
 public:
  int32_t patchWidth() const final { return width_; }
  int32_t patchHeight() const final { return height_; }

 protected:
  // In text the values of the size stand in one of two columns.
  enum LabelWidth { shortLabels, longLabels };
  void sizeFields(kbs_FieldIo& io, LabelWidth labels);
  void checkWidth() const;

  int32_t width_ = 0;
  int32_t height_ = 0;
};

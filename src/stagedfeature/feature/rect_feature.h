// A cascade of rectangle records. The patch's deviation, measured once, normalises them all, and
// everything within a stage is integer arithmetic.
#pragma once

#include "stagedfeature/feature/rect_record.h"
#include "stagedfeature/feature/staged_feature.h"

// The norm of a patch is 2^14 / deviation, and 0 for a flat patch.
inline constexpr float qsf_RECT_NORM_SCALE = 16384;
inline int32_t qsf_rectNorm(float invDev) {
  return std::isfinite(invDev) ? krt_roundToInt32(qsf_RECT_NORM_SCALE * invDev) : 0;
}

// The activity that one unit of a stage's sum stands for.
inline constexpr double qsf_RECT_ACTIVITY_UNIT = 1.0 / 65536;

template <class Family, class Record>
class qsf_RectFeature : public qsf_StagedFeature<Family, Record> {
 public:
  using Patch = typename Family::Patch;
  using Opinion = typename Family::Opinion;

  float invArea = 0;  // 1 / (width * height), used as the model gives it

  void validate() const override;
  float activity(const Patch& patch) const override;
  // These two reject a patch whose variance is below the minimum before the first stage.
  int32_t evaluate(const Patch& patch, Opinion& opinion) const override;
  int32_t evaluate(const Patch& patch) const override;
  int32_t evaluate(const Patch& patch, float invDev) const override;
  int32_t evaluate(const Patch& patch, float invDev, Opinion& opinion) const override;

 protected:
  void rectFields(kbs_FieldIo& io);

 private:
  void checkRecord(const Record& record) const override {
    record.checkFit(this->width, this->height);
  }
  void transformRecord(Record& record, qsf_PatchTransform transform, uint8_t side) const override {
    record.transform(transform, side);
  }
};

using qcf_ColourRectFeature = qsf_RectFeature<qcf_ColourFamily, qcf_RectData>;
using qlf_GreyRectFeature = qsf_RectFeature<qlf_GreyFamily, qlf_CompactRectData>;
extern template class qsf_RectFeature<qcf_ColourFamily, qcf_RectData>;
extern template class qsf_RectFeature<qlf_GreyFamily, qlf_CompactRectData>;

class qcf_RectFeature : public kbs_ObjectImpl<qcf_RectFeature, qcf_ColourRectFeature> {
 public:
  void fields(kbs_FieldIo& io) { rectFields(io); }
};

class qlf_CompactRectFeature : public kbs_ObjectImpl<qlf_CompactRectFeature, qlf_GreyRectFeature> {
 public:
  void fields(kbs_FieldIo& io) { rectFields(io); }
};

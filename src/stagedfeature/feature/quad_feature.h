// A cascade of quad records.
#pragma once

#include "stagedfeature/feature/lookup_feature.h"
#include "stagedfeature/feature/quad_record.h"

template <class Family, class Record>
class QuadFeature : public LookupFeature<Family, Record> {
 public:
  using Patch = typename Family::Patch;
  using Opinion = typename Family::Opinion;

  using Family::Feature::evaluate;
  // A negative number of active stages rejects every patch; the wave feature passes it.
  int32_t evaluate(const Patch& patch, Opinion& opinion) const override;

 protected:
  void quadFields(kbs_FieldIo& io);

 private:
  float addStage(float activity, std::span<const Record> stage, const Patch& patch) const override;
  void checkRecord(const Record& record) const override {
    record.checkFit(this->width, this->height);
  }
  void transformRecord(Record& record, PatchTransform transform, uint8_t side) const override {
    record.transform(transform, side);
  }
};

using ColourQuadFeature = QuadFeature<ColourFamily, qcf_QuadData>;
using GreyQuadFeature = QuadFeature<GreyFamily, qlf_CompactQuadData>;
extern template class QuadFeature<ColourFamily, qcf_QuadData>;
extern template class QuadFeature<GreyFamily, qlf_CompactQuadData>;

class qcf_QuadFeature : public kbs_ObjectImpl<qcf_QuadFeature, ColourQuadFeature> {
 public:
  void fields(kbs_FieldIo& io) { quadFields(io); }
};

class qlf_CompactQuadFeature : public kbs_ObjectImpl<qlf_CompactQuadFeature, GreyQuadFeature> {
 public:
  void fields(kbs_FieldIo& io) { quadFields(io); }
};

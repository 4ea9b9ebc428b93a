// A cascade of quad records.
#pragma once

#include "stagedfeature/feature/lookup_feature.h"
#include "stagedfeature/feature/quad_record.h"

// Fills in what the staged cascade leaves open for its kind of record: how a stage adds to the
// activity, how a record is checked against the window, and how it is turned or mirrored.
template <class Family, class Record>
class qsf_QuadFeature : public qsf_LookupFeature<Family, Record> {
 public:
  using Patch = typename Family::Patch;
  using Opinion = typename Family::Opinion;

  using Family::Feature::evaluate;
  // A negative number of active stages rejects every patch; the wave feature passes it.
  int32_t evaluate(const Patch& patch, Opinion& opinion) const override;

 protected:
  // Validates after reading, once every field is in place.
  void quadFields(kbs_FieldIo& io);

 private:
  float addStage(float activity, std::span<const Record> stage, const Patch& patch) const override;
  // All 4 x 4 cells must lie in the window: with w = 6 and a width of 24, x = 0 just fits and x =
  // 1 does not.
  void checkRecord(const Record& record) const override {
    record.checkFit(this->width, this->height);
  }
  void transformRecord(Record& record, qsf_PatchTransform transform, uint8_t side) const override {
    record.transform(transform, side);
  }
};

using qcf_ColourQuadFeature = qsf_QuadFeature<qcf_ColourFamily, qcf_QuadData>;
using qlf_GreyQuadFeature = qsf_QuadFeature<qlf_GreyFamily, qlf_CompactQuadData>;
// The member bodies are in the .cpp file, so another pair of family and record needs an
// instantiation there too.
extern template class qsf_QuadFeature<qcf_ColourFamily, qcf_QuadData>;
extern template class qsf_QuadFeature<qlf_GreyFamily, qlf_CompactQuadData>;

class qcf_QuadFeature : public kbs_ObjectImpl<qcf_QuadFeature, qcf_ColourQuadFeature> {
 public:
  void fields(kbs_FieldIo& io) { quadFields(io); }
};

class qlf_CompactQuadFeature : public kbs_ObjectImpl<qlf_CompactQuadFeature, qlf_GreyQuadFeature> {
 public:
  void fields(kbs_FieldIo& io) { quadFields(io); }
};

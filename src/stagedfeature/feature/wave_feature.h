// A cascade of wave records. It is the one kind whose stages may also accept a patch early.
#pragma once

#include "stagedfeature/feature/lookup_feature.h"
#include "stagedfeature/feature/wave_record.h"

template <class Family, class Record>
class qsf_WaveFeature : public qsf_LookupFeature<Family, Record> {
 public:
  using Patch = typename Family::Patch;
  using Opinion = typename Family::Opinion;

  int32_t cols = 0;  // Every record has cols x cols cells.
  // A stage accepts an activity above its threshold. A model that has none never accepts early.
  kbs_FloatArr accThrArr;

  void validate() const override;
  using Family::Feature::evaluate;
  int32_t evaluate(const Patch& patch, Opinion& opinion) const override {
    return this->runStages(patch, opinion, accThrArr.data());
  }

 protected:
  void waveFields(kbs_FieldIo& io);

 private:
  float addStage(float activity, std::span<const Record> stage, const Patch& patch) const override;
  void checkRecord(const Record& record) const override {
    record.checkFit(this->width, this->height, cols);
  }
  void transformRecord(Record& record, qsf_PatchTransform transform, uint8_t side) const override {
    record.transform(transform, side, uint8_t(cols));
  }
};

using qcf_ColourWaveFeature = qsf_WaveFeature<qcf_ColourFamily, qcf_WaveData>;
using qlf_GreyWaveFeature = qsf_WaveFeature<qlf_GreyFamily, qlf_CompactWaveData>;
extern template class qsf_WaveFeature<qcf_ColourFamily, qcf_WaveData>;
extern template class qsf_WaveFeature<qlf_GreyFamily, qlf_CompactWaveData>;

class qcf_WaveFeature : public kbs_ObjectImpl<qcf_WaveFeature, qcf_ColourWaveFeature> {
 public:
  void fields(kbs_FieldIo& io) { waveFields(io); }
};

class qlf_CompactWaveFeature : public kbs_ObjectImpl<qlf_CompactWaveFeature, qlf_GreyWaveFeature> {
 public:
  void fields(kbs_FieldIo& io) { waveFields(io); }
};

/*
 * Evaluates and stores cascades whose weak classifiers are wave records. addStage adds the
 * activities of one stage's records to a running sum, which the inherited stage loop compares with
 * the thresholds. waveFields reads or writes the model and ends a read by checking it, since
 * evaluation relies on arrays that cover every stage.
 */
#include "stagedfeature/feature/wave_feature.h"

#include <limits>

#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_WaveFeature, qcf_ColourWaveFeature);
KBS_CLASS(qlf_CompactWaveFeature, qlf_GreyWaveFeature);

template <class Family, class Record>
void qsf_WaveFeature<Family, Record>::validate() const {
  qsf_LookupFeature<Family, Record>::validate();
  // evaluate passes the thresholds on as a bare pointer without a length, so there must be one for
  // each stage; more are allowed.
  krt_require(accThrArr.size() >= this->stageCount());
}

template <class Family, class Record>
float qsf_WaveFeature<Family, Record>::addStage(float activity, std::span<const Record> stage,
                                                const Patch& patch) const {
  // The product is formed in double, so a large cols cannot overflow an integer. For cols = 4 the
  // factor is 1/16.
  const float meanFactor = float(1.0 / (double(cols) * cols));
  for (const Record& record : stage)
    activity +=
        record.activityOf(record.response(patch.linearCorner, patch.squaredCorner, patch.intWidth,
                                          cols, this->minVariance, meanFactor));
  return activity;
}

template <class Family, class Record>
void qsf_WaveFeature<Family, Record>::waveFields(kbs_FieldIo& io) {
  this->leadingFields(io);
  io("min variance =   ", this->minVariance);
  io("cols =           ", cols);
  io("stage size arr = ", this->stageSizeArr);
  io("acc thr arr =    ", accThrArr);
  if constexpr (Family::colour)
    this->trailingFields(io, {"fpr arr =        ", "specs =          ", "active stages =  "});
  else
    this->trailingFields(io, {});
  if (io.writing()) return;
  // No finite activity exceeds the largest float, so these values switch early acceptance off.
  if (accThrArr.size() == 0) {
    accThrArr.setSize(this->rejThrArr.size());
    accThrArr.fill(std::numeric_limits<float>::max());
  }
  validate();
}

template class qsf_WaveFeature<qcf_ColourFamily, qcf_WaveData>;
template class qsf_WaveFeature<qlf_GreyFamily, qlf_CompactWaveData>;

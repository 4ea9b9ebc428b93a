/*
 * Evaluates a cascade of quad records: evaluate leaves the loop over the stages to runStages,
 * which calls back addStage for the sum of each stage.
 */
#include "stagedfeature/feature/quad_feature.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_QuadFeature, qcf_ColourQuadFeature);
KBS_CLASS(qlf_CompactQuadFeature, qlf_GreyQuadFeature);

template <class Family, class Record>
float qsf_QuadFeature<Family, Record>::addStage(float activity, std::span<const Record> stage,
                                                const Patch& patch) const {
  // A record whose region is too flat has the response 0, which still goes through its table and
  // may change the activity.
  for (const Record& record : stage)
    activity += record.activityOf(record.response(patch.linearCorner, patch.squaredCorner,
                                                  patch.intWidth, this->minVariance));
  return activity;
}

template <class Family, class Record>
int32_t qsf_QuadFeature<Family, Record>::evaluate(const Patch& patch, Opinion& opinion) const {
  // Without accept thresholds no stage can accept early, so the outcome is passed or rejected.
  this->runStages(patch, opinion, nullptr);
  // For a negative count runStages runs nothing and reports passed, which is overruled here; a
  // count of zero still passes.
  if (this->activeStageCount < 0) opinion.status = qsf_Verdict::rejected;
  return opinion.status;
}

template <class Family, class Record>
void qsf_QuadFeature<Family, Record>::quadFields(kbs_FieldIo& io) {
  this->leadingFields(io);
  io("min variance =   ", this->minVariance);
  io("stage size arr = ", this->stageSizeArr);
  this->trailingFields(io, {.fprArr = "fpr arr =        ", .specs = "specs =          "});
  if (io.reading()) this->validate();
}

template class qsf_QuadFeature<qcf_ColourFamily, qcf_QuadData>;
template class qsf_QuadFeature<qlf_GreyFamily, qlf_CompactQuadData>;

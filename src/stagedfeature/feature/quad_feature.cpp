#include "stagedfeature/feature/quad_feature.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_QuadFeature, ColourQuadFeature);
KBS_CLASS(qlf_CompactQuadFeature, GreyQuadFeature);

template <class Family, class Record>
float QuadFeature<Family, Record>::addStage(float activity, std::span<const Record> stage,
                                            const Patch& patch) const {
  for (const Record& record : stage)
    activity += record.activityOf(record.response(patch.linearCorner, patch.squaredCorner,
                                                  patch.intWidth, this->minVariance));
  return activity;
}

template <class Family, class Record>
int32_t QuadFeature<Family, Record>::evaluate(const Patch& patch, Opinion& opinion) const {
  this->runStages(patch, opinion, nullptr);
  if (this->activeStageCount < 0) opinion.status = Verdict::rejected;
  return opinion.status;
}

template <class Family, class Record>
void QuadFeature<Family, Record>::quadFields(kbs_FieldIo& io) {
  this->leadingFields(io);
  io("min variance =   ", this->minVariance);
  io("stage size arr = ", this->stageSizeArr);
  this->trailingFields(io, {.fprArr = "fpr arr =        ", .specs = "specs =          "});
  if (io.reading()) this->validate();
}

template class QuadFeature<ColourFamily, qcf_QuadData>;
template class QuadFeature<GreyFamily, qlf_CompactQuadData>;

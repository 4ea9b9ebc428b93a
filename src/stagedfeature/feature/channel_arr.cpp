/*
 * Turns the trained features into a list of channels for a wanted range of roll. prepare takes
 * each feature, and a mirrored one where pan is not 0, to addTurns, which appends the turns that
 * meet the range. The list points at the features it is given, so clipStages acts on the very
 * objects that judge the windows and has an effect only after prepare.
 */
#include "stagedfeature/feature/channel_arr.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_ChannelArr, qsf_ChannelArr<qcf_ColourFamily>);
KBS_CLASS(qlf_ChannelArr, qsf_ChannelArr<qlf_GreyFamily>);

template <class Family>
int32_t qsf_ChannelArr<Family>::patchWidth() const {
  return featureList.size() > 0 ? trained(0).patchWidth() : 0;
}

template <class Family>
int32_t qsf_ChannelArr<Family>::patchHeight() const {
  return featureList.size() > 0 ? trained(0).patchHeight() : 0;
}

template <class Family>
void qsf_ChannelArr<Family>::prepare(float rollStart, float rollWidth, int32_t patchWidth,
                                     int32_t patchHeight) {
  // The sizes passed in serve only the list's inverse area; the features are checked against the
  // first one.
  channels_->reset(patchWidth, patchHeight);
  rollWidth = std::max(rollWidth, 1.0f);
  for (int32_t i = 0; i < featureList.size(); ++i) {
    Feature& feature = trained(i);
    krt_require(feature.patchWidth() == this->patchWidth());
    krt_require(feature.patchHeight() == this->patchHeight());
    qsf_PoseSpecs pose = feature.specs();
    addTurns(feature, pose, rollStart, rollWidth);
    if (pose.pan == 0) continue;

    const kbs_ObjectRef mirrored(feature);
    mirrored.as<Feature>().mirror(0);
    pose.mirrorHorizontal();
    addTurns(mirrored.as<Feature>(), pose, rollStart, rollWidth);
  }
}

template <class Family>
void qsf_ChannelArr<Family>::addTurns(Feature& upright, qsf_PoseSpecs pose, float rollStart,
                                      float rollWidth) {
  constexpr double leastOverlap = 0.01;
  if (pose.rollOverlap(rollStart, rollWidth) > leastOverlap) channels_->append(upright);
  for (const float degrees : {90.0f, 180.0f, 270.0f}) {
    // The pose takes a quarter step in each round, even a skipped one, while the feature is turned
    // from upright by the full angle; at 270 the pose has had three steps.
    pose.rotateRoll(90);
    if (!(pose.rollOverlap(rollStart, rollWidth) > leastOverlap)) continue;
    const kbs_ObjectRef turned(upright);
    turned.as<Feature>().rotate(degrees);
    channels_->append(turned.as<Feature>());
  }
}

template <class Family>
void qsf_ChannelArr<Family>::clipStages(int32_t count) {
  for (int32_t i = 0; i < channels_->size(); ++i) {
    Feature& channel = (*channels_)[i];
    // With 10 stages and a count of 3, 7 stay active; a count of 12 gives -2, which keepStages
    // raises to 1.
    channel.keepStages(int64_t(channel.stageCount()) - count);
  }
}

template <class Family>
void qsf_ChannelArr<Family>::channelFields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("feature list = ", featureList);
  if (io.writing()) return;
  krt_require(featureList.countOfKind(Feature::descriptor()) == featureList.size());
  // Channels built from the former list would not belong to the features just read.
  channels_.reset();
}

template class qsf_ChannelArr<qcf_ColourFamily>;
template class qsf_ChannelArr<qlf_GreyFamily>;

// The few trained features of a model, and the channels that they give for a range of roll angles:
// the features themselves, their quarter turns and, for heads that look aside, their mirror images.
#pragma once

#include "kernel/basic/object_list.h"
#include "kernel/basic/scratch.h"
#include "stagedfeature/feature/channel_list.h"

template <class Family>
class qsf_ChannelArr : public kbs_Object {
 public:
  using Feature = typename Family::Feature;
  using Patch = typename Family::Patch;

  kbs_ObjectList featureList;  // all of one patch size

  // Of the first trained feature; 0 without one.
  int32_t patchWidth() const;
  int32_t patchHeight() const;

  // Builds the channels whose roll range meets [rollStart, rollStart + rollWidth]. A copy of the
  // array, or one that was read, has none until it is prepared.
  void prepare(float rollStart, float rollWidth, int32_t patchWidth, int32_t patchHeight);
  qsf_ChannelList<Family>& channels() const { return *channels_; }
  // Switches off the last `count` stages of every channel, but never its first.
  void clipStages(int32_t count);

  // As in qsf_ChannelList.
  int32_t evaluateGated(const Patch& patch, float minVariance) {
    return channels_->evaluateGated(patch, minVariance);
  }
  void selectMatching(const qsf_ChannelArr& pre) { channels_->selectMatching(pre.channels()); }
  void evaluateHits(const Patch& patch, qsf_HitSink<Family>& sink) const {
    channels_->evaluateHits(patch, sink);
  }
  void evaluateAll(const Patch& patch, qsf_HitSink<Family>& sink) const {
    channels_->evaluateAll(patch, sink);
  }

 protected:
  void channelFields(kbs_FieldIo& io);

 private:
  Feature& trained(int32_t i) const { return featureList[i].template as<Feature>(); }
  void addTurns(Feature& upright, qsf_PoseSpecs pose, float rollStart, float rollWidth);

  kbs_Scratch<qsf_ChannelList<Family>> channels_;
};

extern template class qsf_ChannelArr<qcf_ColourFamily>;
extern template class qsf_ChannelArr<qlf_GreyFamily>;

class qcf_ChannelArr : public kbs_ObjectImpl<qcf_ChannelArr, qsf_ChannelArr<qcf_ColourFamily>> {
 public:
  void fields(kbs_FieldIo& io) { channelFields(io); }
};

class qlf_ChannelArr : public kbs_ObjectImpl<qlf_ChannelArr, qsf_ChannelArr<qlf_GreyFamily>> {
 public:
  void fields(kbs_FieldIo& io) { channelFields(io); }
};

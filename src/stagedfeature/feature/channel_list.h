// The channels of a detector at work: features, each for one pose, that judge the same windows.
// A first list of cheap channels finds hits, which open channels of a second, stricter list.
//
// A channel that would reach beyond the image, as a turned one of an oblong patch may, is skipped.
#pragma once

#include "stagedfeature/feature/feature.h"

// Is told the verdict of every channel that was evaluated, also of those that rejected.
template <class Family>
class qsf_HitSink {
 public:
  virtual void addHit(const typename Family::Patch& patch, const typename Family::Opinion& verdict,
                      const typename Family::Specs& specs, int32_t channelIndex) = 0;

 protected:
  ~qsf_HitSink() = default;
};

template <class Family>
class qsf_ChannelList {
 public:
  using Feature = typename Family::Feature;
  using Patch = typename Family::Patch;

  kbs_IntArr hitIndices;  // ascending

  void reset(int32_t patchWidth, int32_t patchHeight);  // no channels, no hits
  void append(Feature& channel);                        // shares it

  int32_t size() const { return channels_.size(); }
  Feature& operator[](int32_t i) const { return *channels_[i].feature; }
  qsf_Footprint footprint(int32_t i) const { return channels_[i].footprint; }
  int32_t tallestFootprint() const;
  float invArea() const { return invArea_; }

  // The channels that do not reject the patch become the hits; the result is their number. When
  // the variance is not above the minimum the result is 0, and the earlier hits stay.
  int32_t evaluateGated(const Patch& patch, float minVariance);
  // The channels whose pose one of the hits of `pre` tolerates become the hits.
  void selectMatching(const qsf_ChannelList& pre);
  void evaluateHits(const Patch& patch, qsf_HitSink<Family>& sink) const;
  void evaluateAll(const Patch& patch, qsf_HitSink<Family>& sink) const;

 private:
  struct Channel {
    krt_TmplPtr<Feature> feature;
    qsf_Footprint footprint;
  };

  void report(int32_t index, const Patch& patch, qsf_HitSink<Family>& sink) const;

  krt_TmplArr<Channel> channels_;
  float invArea_ = 0;
};

extern template class qsf_ChannelList<qcf_ColourFamily>;
extern template class qsf_ChannelList<qlf_GreyFamily>;

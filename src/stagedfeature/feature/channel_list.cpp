/*
 * Runs a set of channels on one window at a time and keeps in hitIndices which of them are to go
 * on. In a scan of two stages, evaluateGated fills the hits of the first list, selectMatching
 * derives those of the second, and evaluateHits reports their verdicts to the sink for as many
 * windows as the caller likes. evaluateAll ignores the hits. reset comes before the first append
 * and sets the inverse area for the variance.
 */
#include "stagedfeature/feature/channel_list.h"

template <class Family>
void qsf_ChannelList<Family>::reset(int32_t patchWidth, int32_t patchHeight) {
  channels_.clearArr();
  hitIndices.setSize(0);
  invArea_ = float(1.0 / (double(patchWidth) * patchHeight));
}

template <class Family>
void qsf_ChannelList<Family>::append(Feature& channel) {
  // The footprint is taken once, here, so a feature must be turned before it is appended.
  channels_.append({&channel, channel.footprint()});
}

template <class Family>
int32_t qsf_ChannelList<Family>::tallestFootprint() const {
  int32_t tallest = 0;
  for (const Channel& channel : channels_) tallest = std::max(tallest, channel.footprint.height);
  return tallest;
}

template <class Family>
int32_t qsf_ChannelList<Family>::evaluateGated(const Patch& patch, float minVariance) {
  const float variance = patch.variance(invArea_);
  // With a minimum of 0 or more, a flat window ends here, and the deviation is taken from a
  // variance above 0.
  if (minVariance >= variance) return 0;
  const float invDev = qsf_inverseDeviation(variance);
  hitIndices.setSize(0);
  for (int32_t i = 0; i < size(); ++i)
    if (patch.hasRoomFor(footprint(i)) && (*this)[i].evaluate(patch, invDev) >= qsf_Verdict::passed)
      hitIndices.append(i);
  return hitIndices.size();
}

template <class Family>
void qsf_ChannelList<Family>::selectMatching(const qsf_ChannelList& pre) {
  constexpr float toleranceDegrees = 0.1f;
  // Cleared before the hits of pre are read, so pre must be another list.
  hitIndices.setSize(0);
  for (int32_t i = 0; i < size(); ++i) {
    const qsf_PoseSpecs& pose = (*this)[i].specs();
    const auto tolerates = [&](int32_t hit) {
      return pre[hit].specs().matches(pose.tilt, pose.pan, pose.roll, toleranceDegrees);
    };
    if (std::any_of(pre.hitIndices.begin(), pre.hitIndices.end(), tolerates)) hitIndices.append(i);
  }
}

template <class Family>
void qsf_ChannelList<Family>::report(int32_t index, const Patch& patch,
                                     qsf_HitSink<Family>& sink) const {
  if (!patch.hasRoomFor(footprint(index))) return;
  const Feature& channel = (*this)[index];
  typename Family::Opinion verdict;
  // evaluate goes on from what the opinion holds, so each channel needs a fresh one.
  verdict.reset();
  channel.evaluate(patch, verdict);
  sink.addHit(patch, verdict, channel.specs(), index);
}

template <class Family>
void qsf_ChannelList<Family>::evaluateHits(const Patch& patch, qsf_HitSink<Family>& sink) const {
  for (const int32_t index : hitIndices) report(index, patch, sink);
}

template <class Family>
void qsf_ChannelList<Family>::evaluateAll(const Patch& patch, qsf_HitSink<Family>& sink) const {
  for (int32_t index = 0; index < size(); ++index) report(index, patch, sink);
}

template class qsf_ChannelList<qcf_ColourFamily>;
template class qsf_ChannelList<qlf_GreyFamily>;

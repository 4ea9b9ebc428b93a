/*
 * Builds the channels of a grey face scan from the model's two tables. The setters record a
 * setting and drop the preparation if it changed. Before the next picture, prepare fills the gaps
 * with the model's defaults and has buildChannels derive the pre and main channels row by row. The
 * scan pairs the two lists by index, so they have to grow in step.
 */
#include "stagedfeature/grey/channel_detector.h"

#include "kernel/basic/string_list.h"
#include "kernel/runtime/object_class.h"
#include "stagedfeature/grey/channel_table.h"

KBS_CLASS(qlf_ChannelDetector, qlf_GreyDetector);

void qlf_ChannelDetector::setRange(float minDistance, float maxDistance) {
  // Scales are distances in units of the reference distance: with a reference of 20, a distance of
  // 40 is scale 2.
  const float smallest = minDistance / refDistance(), largest = maxDistance / refDistance();
  // A lower limit above the upper one is pulled down to it, though not below smallestScale. With a
  // reference of 20, distances 60 and 40 give 3 and 2, and both limits become 2.
  change(settings_.minScale, std::max(smallestScale, std::min(smallest, largest)));
  change(settings_.maxScale, largest);
}

bool qlf_ChannelDetector::setRollRange(float start, float width) {
  change(*rollRange_, {start, width});
  return true;
}

bool qlf_ChannelDetector::setSensitivity(float value) {
  const int32_t sensitivity = wholeSensitivity(value);
  // One number drives two settings: -2 asks for 3 hits and clips nothing, 0 asks for 1 hit, and 3
  // asks for 1 hit and clips 3 stages.
  change(settings_.hitLimit, std::max(1 - sensitivity, 1));
  change(settings_.clippedStages, std::max(sensitivity, 0));
  return true;
}

qlf_GreyDetector::Preparation qlf_ChannelDetector::prepare() {
  // A clippedStages of 0 counts as set, so a sensitivity of 0 overrides the model's default
  // clipping.
  const auto setOr = [](auto value, auto byDefault) { return value == notSet ? byDefault : value; };
  buildChannels(setOr(settings_.clippedStages, defaultClippedStages));
  return {.channels = {&channels_->pre, &channels_->main, qlf_ScanChannels::byIndex},
          .minScale = setOr(settings_.minScale, minDefaultScale),
          .maxScale = setOr(settings_.maxScale, maxDefaultScale),
          .minHits = setOr(settings_.hitLimit, defaultHitLimit)};
}

void qlf_ChannelDetector::buildChannels(int32_t clippedStages) {
  auto& [pre, main] = *channels_;
  pre.reset(patchWidth(), patchHeight());
  main.reset(patchWidth(), patchHeight());
  int32_t offered = 0;
  for (int32_t i = 0; i < channelInstructions.size(); ++i)
    offered += addChannels(channelInstructions.elementAs<kbs_StringListObj>(i).list);
  // Channels outside the roll range count as offered, so a narrow range may leave both lists
  // empty, while tables that offer nothing are fatal. Pre channels are either absent or as many as
  // the main ones, as pairing by index demands.
  krt_require(offered > 0 && (pre.size() == 0 || pre.size() == main.size()));
  if (clippedStages < 1) return;
  // Counted in 64 bits, so 3 stages less 5 gives -2 and does not wrap around.
  for (int32_t i = 0; i < main.size(); ++i)
    main[i].keepStages(int64_t(main[i].activeStages()) - clippedStages);
}

int32_t qlf_ChannelDetector::addChannels(const kbs_StringList& channelRow) {
  constexpr double leastOverlap = -0.01;  // Ranges that only touch count too.
  krt_require(channelRow.size() > 0);
  kbs_ObjectList& features = qlf_featureRow(featureList, channelRow[0]);
  // Element 0 is the row's name, so the features run from 1 to last, and a row with a name alone
  // offers nothing.
  const int32_t last = features.size() - 1;
  if (last < 1) return 0;
  // Comes before derive, which hands out these features themselves or clones of them.
  for (int32_t place = 1; place <= last; ++place)
    features.elementAs<qlf_Feature>(place).activateAllStages();
  const auto derive = [&](int32_t place, int32_t i) {
    return qlf_deriveChannel(features.elementAs<qlf_Feature>(place), channelRow[i]);
  };
  const auto [start, width] = *rollRange_;
  for (int32_t i = 1; i < channelRow.size(); ++i) {
    const krt_TmplPtr<qlf_Feature> main = derive(last, i);
    // The main channel decides for its pre channels too, so that both are kept or dropped
    // together. The negated comparison also drops an overlap that is not a number.
    if (!(main->specs().rollOverlap(start, width) > leastOverlap)) continue;
    // With one pre and one main feature, each kept instruction adds one channel to either list,
    // which keeps their indexes equal.
    for (int32_t place = 1; place < last; ++place) channels_->pre.append(*derive(place, i));
    channels_->main.append(*main);
  }
  return channelRow.size() - 1;
}

void qlf_ChannelDetector::fields(kbs_FieldIo& io) {
  // The present channels come from the tables that are about to be replaced.
  if (io.reading()) unprepare();
  const int32_t version = io.bareVersion(103);
  io("patch size =             ", scanParam.patchSize);
  io("min default scale =      ", minDefaultScale);
  io("max default scale =      ", maxDefaultScale);
  io("default hit limit =      ", defaultHitLimit);
  if (io.isText()) io("default clipped stages = ", defaultClippedStages);
  scanFields(io, version);
  io("ref graph =              ", referenceGraph);
  io("ref id 1 =               ", refId1);
  io("ref id 2 =               ", refId2);
  tableFields(io);
  // Binary models hold this value after the tables, text models next to the default hit limit.
  // Moving either would break stored models.
  if (!io.isText()) io.value(defaultClippedStages);
  io.optional("pan map =  ", panMap);
  io.optional("tilt map = ", tiltMap);
}

void qlf_ChannelDetector::scanFields(kbs_FieldIo& io, int32_t version) {
  io("min variance =           ", scanParam.minVariance);
  io("scale step =             ", scanParam.scaleStep);
  io("border width =           ", scanParam.borderWidth);
  io("border height =          ", scanParam.borderHeight);
  // A field that the model's version lacks is not read and keeps the value it had.
  if (version >= 101) {
    io("border softening =       ", scanParam.borderSoftening);
    io("use border in eff max scale = ", scanParam.useBorderInEffMaxScale);
  }
  if (version >= 103) io("section height =         ", scanParam.sectionHeight);
  io("overlap thr =            ", mergeParam.overlapThr);
  io("outlier roll dev =       ", mergeParam.outlierRollDev);
  io("outlier log scale dev =  ", mergeParam.outlierLogScaleDev);
  io("outlier center dev =     ", mergeParam.outlierCenterDev);
  // An older deviation of 0.4 half widths becomes 0.2 widths.
  if (version >= 102)
    io("roll refinement =        ", rollRefinement);
  else
    mergeParam.outlierCenterDev *= 0.5f;  // These versions count in half window widths.
}

void qlf_ChannelDetector::tableFields(kbs_FieldIo& io) {
  // Reading tries the handwritten table first; if its heading is missing, the stream has not moved
  // and the plain list follows. Writing uses the plain list, whichever form was read.
  if (io.writing() || !qlf_readFeatureTable(io.in(), featureList))
    io("feature list =           ", featureList);
  if (io.writing() || !qlf_readChannelTable(io.in(), channelInstructions))
    io("channel instructions =   ", channelInstructions);
}

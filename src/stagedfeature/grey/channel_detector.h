// The grey face detector whose model spells out each channel: a table names trained features, and
// a second one derives channels from them (channel_table.h). The last feature of a row gives main
// channels; a feature before it gives pre channels, each of which opens its own main channel.
#pragma once

#include "kernel/basic/object_list.h"
#include "kernel/basic/own_state.h"
#include "stagedfeature/grey/grey_detector.h"

class kbs_StringList;

class qlf_ChannelDetector : public kbs_ObjectImpl<qlf_ChannelDetector, qlf_GreyDetector> {
 public:
  // These hold until setRange or setSensitivity is called.
  float minDefaultScale = 1;
  float maxDefaultScale = -1;        // below 0: no limit
  int32_t defaultHitLimit = 1;       // the hits that a face needs
  int32_t defaultClippedStages = 0;  // the stages that every main channel loses
  kbs_ObjectList featureList;
  kbs_ObjectList channelInstructions;

  void setRange(float minDistance, float maxDistance) override;
  bool setRollRange(float start, float width) override;  // at first only roll 0
  // Below 0 a face needs more hits; above 0 the main channels lose stages.
  bool setSensitivity(float value) override;

  void fields(kbs_FieldIo& io);

 private:
  static constexpr int32_t notSet = -1;
  struct Settings {
    float minScale = notSet;
    float maxScale = notSet;
    int32_t hitLimit = notSet;
    int32_t clippedStages = notSet;
  };
  struct RollRange {
    float start = 0;
    float width = 0;
    bool operator==(const RollRange&) const = default;
  };
  struct Channels {
    qlf_GreyChannels pre;
    qlf_GreyChannels main;
  };

  template <class Setting>
  void change(Setting& setting, const Setting& value) {
    if (std::exchange(setting, value) != value) unprepare();
  }

  Preparation prepare() override;
  void buildChannels(int32_t clippedStages);
  // Leaves out those whose main channel misses the roll range. Returns how many there are in all.
  int32_t addChannels(const kbs_StringList& channelRow);
  void scanFields(kbs_FieldIo& io, int32_t version);
  void tableFields(kbs_FieldIo& io);

  Settings settings_;
  kbs_OwnState<RollRange> rollRange_;
  kbs_Scratch<Channels> channels_;
};

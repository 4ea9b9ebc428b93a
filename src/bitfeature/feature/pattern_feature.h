// What the features share that compare a window with trained bit patterns. Their names tell
//
//   the scoring: L00 counts positions, L01 counts them through a mask, L04 and L06 weigh them with
//                4 or 6 bit planes, I04 looks up groups of four in tables;
//   the layout:  Tld tiles, Dns a dense block at every position, Cpt a compacted window, and Raa,
//                Rao, Roo and Sum pooled cells;
//   the block:   columns x rows.
#pragma once

#include "bitfeature/feature/lane_feature.h"
#include "kernel/basic/int_arr.h"

class qbf_PatternFeature : public qbf_SizedFeature {
 protected:
  // The whole stream form of most members.
  void patternFields(kbs_FieldIo& io, LabelWidth labels);
  // Its last two fields.
  void dataField(kbs_FieldIo& io);
  void factorField(kbs_FieldIo& io);

  kbs_IntArr data_;  // patterns, offsets, masks and planes, laid out by each class
  float activityFactor_ = 0;
};

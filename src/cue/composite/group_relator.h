// Scores a cue or a qfr_GroupCue against another of either kind: each member is scored by itself,
// and their scores are combined into one. Groups within groups are scored level by level.
#pragma once

#include "cue/relator.h"
#include "kernel/basic/enum_names.h"
#include "kernel/basic/object_ref.h"

enum qfr_GroupSimType : int32_t {
  qfr_GS_AVG = 0,  // average; 0 when the sum is negative
  qfr_GS_RMS = 1,  // root mean square
  qfr_GS_RMC = 2,  // root mean cube; 0 when the sum of the cubes is negative
  qfr_GS_MAX = 3,
  qfr_GS_MED = 4,  // of an even number of scores the upper middle one
};

inline constexpr kbs_EnumName qfr_groupSimTypeRows[] = {{qfr_GS_AVG, "qfr_GS_AVG"},
                                                        {qfr_GS_RMS, "qfr_GS_RMS"},
                                                        {qfr_GS_RMC, "qfr_GS_RMC"},
                                                        {qfr_GS_MAX, "qfr_GS_MAX"},
                                                        {qfr_GS_MED, "qfr_GS_MED"}};
inline constexpr kbs_EnumNames qfr_groupSimTypeNames(qfr_groupSimTypeRows);

class qfr_GroupRelator : public kbs_ObjectImpl<qfr_GroupRelator, kvc_Relator> {
 public:
  qfr_GroupSimType simType = qfr_GS_MAX;
  // Negative scores count as missing: the average leaves them out, and is -1 when none is left. The
  // maximum ignores this setting; for the other types it is fatal.
  bool negSimHandling = false;
  kbs_ObjectRef subRelator;  // a kvc_Relator for two single cues; empty: they compare themselves

  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;

  void fields(kbs_FieldIo& io);

 private:
  float combine(const kbs_FloatArr& scores) const;
};

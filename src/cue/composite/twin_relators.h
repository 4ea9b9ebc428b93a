// Relators for qfh_TwinCue. Where one of them holds no kvc_Relator for a half, the cues of that
// half compare themselves.
#pragma once

#include "cue/composite/twin_fusion.h"
#include "cue/relator.h"
#include "kernel/basic/object_ref.h"

// Scores the first cues.
class qfh_TwinCue1Relator : public kbs_ObjectImpl<qfh_TwinCue1Relator, kvc_Relator> {
 public:
  kbs_ObjectRef relator;

  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;

  void fields(kbs_FieldIo& io);
};

// Scores the second cues; -1 when one is missing.
class qfh_TwinCue2Relator : public kbs_ObjectImpl<qfh_TwinCue2Relator, kvc_Relator> {
 public:
  kbs_ObjectRef relator;

  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;

  void fields(kbs_FieldIo& io);
};

// Fuses the scores of both halves. The first halves must be there.
class qfh_TwinRelator : public kbs_ObjectImpl<qfh_TwinRelator, kvc_Relator> {
 public:
  kbs_ObjectRef firstRelator;
  kbs_ObjectRef secondRelator;
  qfh_TwinFusion fusion;

  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;
  // Needs both relators.
  float relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                  int32_t bWords) const override;

  void fields(kbs_FieldIo& io);
};

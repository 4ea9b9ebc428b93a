// Two templates of one face by two makers: mostly a cheap one and a costly one. Its memory form
// contains theirs, a single 0 word for an absent one, and is never read back:
//
//   0 length in bytes   1 0x415014   2... the first template, the second one, the check word
#pragma once

#include "cue/cue.h"
#include "kernel/basic/object_ref.h"

class qfh_TwinCue : public kbs_ObjectImpl<qfh_TwinCue, kvc_Cue> {
 public:
  static constexpr int32_t headerWords = 2;

  kbs_ObjectRef first;   // a kvc_Cue
  kbs_ObjectRef second;  // another one, or none

  // The mean over this twin's cues. It needs a first cue, and the other twin needs every cue that
  // this one has.
  float similarity(const kvc_Cue& other) const override;

  int32_t memSize() const override;
  int32_t memWrite(uint32_t* buffer, int32_t maxWords) const override;

  void fields(kbs_FieldIo& io);
};

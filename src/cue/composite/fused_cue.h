// Several templates of one face as one. Its memory form contains theirs, and is never read back:
//
//   0 length in bytes   1 0x40101e   2 0   3 number of parts   4 check word   5... the parts
#pragma once

#include "cue/cue.h"
#include "kernel/basic/object_arr.h"

class qfr_FusedCue : public kbs_ObjectImpl<qfr_FusedCue, kvc_Cue> {
 public:
  static constexpr int32_t partCountWord = 3;
  static constexpr int32_t checkWord = 4;
  static constexpr int32_t headerWords = 5;

  kbs_ObjectArr cueArr;  // the parts, of kvc_Cue

  int32_t partCount() const { return cueArr.size(); }
  const kvc_Cue& part(int32_t i) const { return cueArr.elementAs<kvc_Cue>(i); }

  // The mean over the parts that both have; 0 for none.
  float similarity(const kvc_Cue& other) const override;

  int32_t memSize() const override;
  int32_t memWrite(uint32_t* buffer, int32_t maxWords) const override;

  void resolveRefs() override { cueArr.resolveRefs(); }
  void clear() override { cueArr.clear(); }
  void fields(kbs_FieldIo& io);
};

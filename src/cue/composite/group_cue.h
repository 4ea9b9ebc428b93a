// Cues that are compared as one, such as several templates of one person. It has no memory form.
#pragma once

#include "cue/cue_collection.h"
#include "kernel/basic/object_arr.h"

class qfr_GroupCue : public kbs_ObjectImpl<qfr_GroupCue, kvc_CueCollection> {
 public:
  kbs_ObjectArr cueArr;  // of kvc_Cue. They may be groups themselves.

  int32_t size() const override { return cueArr.size(); }
  const kvc_Cue& element(int32_t i) const override { return cueArr.elementAs<kvc_Cue>(i); }

  // The best of any member with the other cue, or with any member of another group; at least 0.
  float similarity(const kvc_Cue& other) const override;

  void clear() override { cueArr.clear(); }
  void fields(kbs_FieldIo& io);
};

// A cue with an id: a record keeps its template in one, under the id of the picture.
#pragma once

#include "cue/cue.h"
#include "kernel/basic/object_ref.h"

class kvc_IdCue : public kbs_ObjectImpl<kvc_IdCue, kvc_Cue> {
 public:
  int32_t id = 0;
  kbs_ObjectRef cue;  // a kvc_Cue

  // Given any other kind of cue, it holds a clone of it and keeps its own id.
  kbs_Object& copy(const kbs_Object& other) override;

  // These ask the held cue, and are fatal without one. The memory form is not forwarded: ask the
  // held cue for it.
  int32_t formatId() const override;
  float similarity(const kvc_Cue& other) const override;
  float dispSimilarity(const kvc_Cue& other, kts_Float2DVec& disp) const override;
  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;

  void fields(kbs_FieldIo& io);
};

// The general collection of cues, which may be of different classes. Its template contains theirs:
//
//   0 length in bytes   1 0x15007   2 number of elements   3 check word   4... their templates
#pragma once

#include "cue/cue_collection.h"
#include "kernel/basic/object_arr.h"

class kvc_CueArr : public kbs_ObjectImpl<kvc_CueArr, kvc_CueCollection> {
 public:
  kbs_ObjectArr elements;  // of kvc_Cue; copying clones them

  void createAll(const kbs_ClassId& cueClass) { elements.createAll(cueClass); }

  int32_t size() const override { return elements.size(); }
  const kvc_Cue& element(int32_t i) const override { return elements.elementAs<kvc_Cue>(i); }

  int32_t memSize() const override;
  int32_t memWrite(uint32_t* buffer, int32_t maxWords) const override;
  int32_t memRead(const uint32_t* buffer, int32_t words) override;

  void resolveRefs() override { elements.resolveRefs(); }
  void clear() override { elements.clear(); }
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;
};

// Templates that stay in the application's memory, and their comparison.
#pragma once

#include "cue/cue.h"
#include "cue/relator.h"

// Views a template, which has to outlive it. Copying and assignment do not take over the pointer.
class kvc_ExtCue : public kbs_ObjectImpl<kvc_ExtCue, kvc_Cue> {
 public:
  kvc_ExtCue() = default;
  explicit kvc_ExtCue(const uint32_t* tmplA) : tmpl(tmplA) {}
  kvc_ExtCue(const kvc_ExtCue&) : kvc_ExtCue() {}
  kvc_ExtCue& operator=(const kvc_ExtCue&) { return *this; }

  const uint32_t* tmpl = nullptr;

  float similarity(const kvc_Cue& other) const override;  // the other is a kvc_ExtCue, too

  void fields(kbs_FieldIo& io);
};

// Scores two kvc_ExtCue with the application's function, else with another relator, else with
// kvc_relateTemplates. It owns neither the function nor the relator, and saves neither.
class kvc_ExtRelator : public kbs_ObjectImpl<kvc_ExtRelator, kvc_Relator> {
 public:
  using Function = float (*)(void* user, const void* a, const void* b);

  Function function = nullptr;
  void* userData = nullptr;
  const kvc_Relator* inner = nullptr;

  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;
  bool usesImageStamp() const override;
  uint32_t imageStamp(const kvc_Cue& cue) const override;
  uint32_t imageStampMem(const uint32_t* tmpl, int32_t words) const override;

  void fields(kbs_FieldIo& io);
};

// The relator of cues whose similarity comes with a displacement, such as jets.
#pragma once

#include "cue/relator.h"

class kvc_DispSimRelator : public kbs_ObjectImpl<kvc_DispSimRelator, kvc_Relator> {
 public:
  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;  // the score of dispRelate
};

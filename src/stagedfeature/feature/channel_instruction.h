// Derives a channel from a trained feature by a short text such as "mirrorhor; roll 90;".
#pragma once

#include "kernel/basic/string.h"
#include "stagedfeature/feature/feature.h"

// Applies the items from left to right. Each ends with ";", and blanks and tabs do not count:
//
//   mirrorhor, mirrorver, roll DEGREES
//   active stages = all, active stages = N, clip stages = N
//   specs pan = N, specs tilt = N, specs roll = N
//
// Anything else is fatal. The empty text does nothing.
void qlf_applyChannelInstruction(qlf_Feature& feature, const krt_String& text);

// The text as it is understood: without blanks and tabs.
krt_String qlf_compactInstruction(const krt_String& text);

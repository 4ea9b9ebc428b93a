// Scoring one template with many others, which lie wherever the application has put them.
#pragma once

#include <algorithm>
#include <cstdint>

#include "cue/template_form.h"

struct kvc_Gallery {
  const void* const* templates;
  uint32_t count;
};

// Calls visit(i, template i, its length in words) in order; a null template is fatal.
//
// The hardware cannot predict where the next template lies, so those ahead are prefetched. Reading
// their lengths would itself miss the cache, so they are assumed to be as long as the probe.
template <class Visit>
void kvc_forEachTemplate(const uint32_t* probe, kvc_Gallery gallery, const Visit& visit) {
  constexpr uint32_t ahead = 24;
  constexpr uint32_t cacheLine = 64;
  constexpr uint32_t mostBytes = 1024;  // beyond this the hardware prefetcher takes over
  const uint32_t bytes = std::min(probe[0], mostBytes);
  const auto prefetch = [&](uint32_t i) {
    const uintptr_t start = reinterpret_cast<uintptr_t>(gallery.templates[i]);
    for (uint32_t at = 0; at < bytes; at += cacheLine)
      __builtin_prefetch(reinterpret_cast<const void*>(start + at));
    __builtin_prefetch(reinterpret_cast<const void*>(start + bytes - 1));
  };
  for (uint32_t i = 0; i < std::min(ahead, gallery.count); ++i) prefetch(i);
  for (uint32_t i = 0; i < gallery.count; ++i) {
    if (gallery.count - i > ahead) prefetch(i + ahead);
    const auto* tmpl = static_cast<const uint32_t*>(gallery.templates[i]);
    visit(i, tmpl, kvc_wordsOf(tmpl));
  }
}

// The application's templates, as relators and searchers take them.
#pragma once

#include <cstdint>

#include "kernel/basic/object_arr.h"

inline const uint32_t* qmx_words(const void* tmpl) { return static_cast<const uint32_t*>(tmpl); }

// Fatal for the first template that is null or damaged.
void qmx_checkTemplates(const void* const* templates, uint32_t count);

// A kvc_ExtCue for each template. The cues point to the templates, not into the array of pointers.
krt_TmplPtr<kbs_ObjectArr> qmx_viewTemplates(const void* const* templates, uint32_t count);

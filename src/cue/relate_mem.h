// Compares two templates whose kind the caller doesn't know: compact ones, and arrays of them,
// which score as their best element. Other kinds need their own relator and are fatal here.
#pragma once

#include <cstdint>

struct kvc_Gallery;

float kvc_relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b, int32_t bWords);

// Takes the length of each template from its first word. Null is fatal.
float kvc_relateTemplates(const uint32_t* a, const uint32_t* b);
// The same with each template of a gallery.
void kvc_relateTemplates(const uint32_t* probe, const kvc_Gallery& gallery, float* scores);

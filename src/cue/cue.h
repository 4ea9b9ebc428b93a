// A cue is a comparable feature object: a face template, a jet, a graph or an image of jets.
#pragma once

#include "kernel/runtime/object_impl.h"

class kbs_FloatArr;
class kts_Float2DVec;
class kvc_Trafo;

// How a cue image stores its cues. Model files hold these numbers; unknown ones act as the last.
enum kvc_TrafoKind : int32_t {
  kvc_PYRAMID_TRAFO = 0,    // each kernel's response on the coarsest grid that suffices
  kvc_DENSE_TRAFO = 1,      // a cue for every pixel
  kvc_SUB_PIXEL_TRAFO = 2,  // a pyramid that interpolates between pixels; for jets without phases
  kvc_ON_DEMAND_TRAFO = 3,  // each cue is computed when it is asked for
};

class kvc_Cue : public kbs_ObjectImpl<kvc_Cue, kbs_Object> {
 public:
  kvc_Cue() = default;
  kvc_Cue(const kvc_Cue&) = default;

  // Set by the maker of a template; templates of different formats are not comparable. -1: none.
  virtual int32_t formatId() const { return -1; }

  // The template, or "memory form": a flat block of 32-bit words (template_form.h). Writing and
  // reading return the number of words. By default these and the similarities below are fatal.
  virtual int32_t memSize() const;
  virtual int32_t memWrite(uint32_t* buffer, int32_t maxWords) const;
  virtual int32_t memRead(const uint32_t* buffer, int32_t words);

  virtual float similarity(const kvc_Cue& other) const;  // higher is more alike
  // Also estimates how far the other cue lies from this one.
  virtual float dispSimilarity(const kvc_Cue& other, kts_Float2DVec& disp) const;
  virtual void similarityVector(const kvc_Cue& other, kbs_FloatArr& out) const;

  // A new transform that computes images of this kind of cue; empty when there is none.
  virtual krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const;

  // A new cue of the class; fatal when it is no kind of cue.
  static krt_TmplPtr<kvc_Cue> create(const kbs_ClassId& cueClass);

 protected:
  // Assignment through the base class would slice; use `copy`.
  friend kbs_ObjectImpl<kvc_Cue, kbs_Object>;
  kvc_Cue& operator=(const kvc_Cue&) = default;
};

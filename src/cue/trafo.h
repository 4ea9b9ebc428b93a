// The transform from a picture to an image of cues.
#pragma once

#include "kernel/runtime/object_impl.h"

class kim_Image;
class kvc_CueImage;

class kvc_Trafo : public kbs_ObjectImpl<kvc_Trafo, kbs_Object> {
 public:
  virtual bool matches(const kvc_Trafo& other) const = 0;  // whether it computes the same
  virtual const kbs_ClassId& cueImageClass() const = 0;
  virtual void transform(const kim_Image& image, kvc_CueImage& out) = 0;
};

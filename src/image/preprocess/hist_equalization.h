// Spreads the grey levels of a picture over 0 to 255, so that lighting and camera matter less.
//
// The histogram is taken from the whole picture, from a rectangle such as a face box, or from a
// polygon; the whole picture is then equalised with it. An empty region changes nothing, a region
// outside the picture makes it black.
//
// The source may be any image that has a grey form, the target must be a kim_ByteImage. Both may be
// the same image.
#pragma once

#include "kernel/runtime/object_impl.h"

class kim_Image;
class kts_FloatPolygon;
class kts_IntRect;

class kim_HistEqualization : public kbs_ObjectImpl<kim_HistEqualization, kbs_Object> {
 public:
  void equalize(const kim_Image& source, kim_Image& target) const;
  void equalizeRect(const kim_Image& source, const kts_IntRect& rect, kim_Image& target) const;
  void equalizePolygon(const kim_Image& source, const kts_FloatPolygon& polygon,
                       kim_Image& target) const;

  void fields(kbs_FieldIo& io);
};

// Fades the background of a picture into one grey level, so that only the face is left to tell
// faces apart.
#pragma once

#include "image/image_types.h"
#include "kernel/runtime/object_impl.h"

class kim_Image;
class kts_IntPolygon;
class kts_IntRect;

class kim_BackgrSuppr : public kbs_ObjectImpl<kim_BackgrSuppr, kbs_Object> {
 public:
  virtual int32_t suppressorType() const = 0;
  virtual void setParam();                // fatal by default
  virtual void setFactor(double factor);  // fatal by default

  // Keep the inside of an outline. One without an area changes nothing.
  virtual void suppress(kim_Image& image, const kts_IntPolygon& polygon) = 0;
  virtual void suppress(const kim_Image& source, const kts_IntPolygon& polygon,
                        kim_Image& target) = 0;
  // Keep all but a margin along the border.
  virtual void suppress(kim_Image& image, int32_t margin) = 0;
  virtual void suppress(const kim_Image& source, int32_t margin, kim_Image& target) = 0;
  // Keep the inside of a rectangle, less a margin.
  virtual void suppress(kim_Image& image, const kts_IntRect& rect, int32_t margin) = 0;
  virtual void suppress(const kim_Image& source, const kts_IntRect& rect, int32_t margin,
                        kim_Image& target) = 0;
};

// A pixel outside is blended with the grey level, and keeps the weight factor^distance. A factor
// that is not between 0 and 1 changes nothing. Targets are grey or float images, but the in-place
// form with a polygon needs a grey one.
class kim_ToneDownBckSpp : public kbs_ObjectImpl<kim_ToneDownBckSpp, kim_BackgrSuppr> {
 public:
  double toneDecreaseFactor = 0.8;                  // per pixel
  int32_t pixelAvgType = kim_PIXEL_AVG_BACKGROUND;  // where an outline's grey level comes from

  kim_ToneDownBckSpp& assign(const kim_ToneDownBckSpp& other) { return *this = other; }

  int32_t suppressorType() const override { return 1; }
  void setFactor(double factor) override { toneDecreaseFactor = factor; }

  void suppress(kim_Image& image, const kts_IntPolygon& polygon) override;
  void suppress(const kim_Image& source, const kts_IntPolygon& polygon, kim_Image& target) override;
  void suppress(kim_Image& image, int32_t margin) override;
  void suppress(const kim_Image& source, int32_t margin, kim_Image& target) override;
  void suppress(kim_Image& image, const kts_IntRect& rect, int32_t margin) override;
  void suppress(const kim_Image& source, const kts_IntRect& rect, int32_t margin,
                kim_Image& target) override;

  // Older files have nothing where a suppressor is expected: reading then only warns.
  ksm_InStream& read(ksm_InStream& in) override;
  void fields(kbs_FieldIo& io);
};

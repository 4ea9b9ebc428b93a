// The one interface to pictures of every pixel type. To get at the pixels, check the type code and
// call kim_pixels (typed_image.h).
//
// An operation that a class does not support is fatal.
#pragma once

#include "image/image_types.h"
#include "kernel/basic/own_state.h"
#include "kernel/runtime/object_impl.h"

class kgr_Bitmap;
class kgr_Graphics;
class kts_Float2DAlt;
class kts_Int2DVec;
class kts_IntRect;

class kim_Image : public kbs_ObjectImpl<kim_Image, kbs_Object> {
 public:
  kbs_Object& copy(const kbs_Object& other) override;       // from an image of any class, by assign
  bool operator==(const kbs_Object& other) const override;  // the same class, and equal
  void clear() override = 0;                                // no pixels, no memory

  // Becomes the other image, converted to this image's pixel type.
  virtual kim_Image& assign(const kim_Image& image);
  virtual bool equal(const kim_Image& image) const;  // by default compares the type codes

  // Pixel by pixel, by index; the other image must have at least as many.
  virtual kim_Image& add(const kim_Image& image);
  virtual kim_Image& subtract(const kim_Image& image);
  virtual kim_Image& multiply(const kim_Image& image);

  virtual int32_t width() const = 0;
  virtual int32_t height() const = 0;
  virtual bool ownsData() const = 0;
  virtual bool exactSize() const = 0;
  virtual int32_t capacity() const = 0;
  virtual int32_t size() const = 0;  // number of pixels
  virtual int32_t type() const = 0;
  virtual int32_t compoundType() const { return 0; }
  // Does not preserve the picture. Fatal for a negative side or more than 2 GB.
  virtual void setSize(int32_t width, int32_t height) = 0;
  virtual void setExactSize(bool exact) = 0;

  virtual void draw(kgr_Graphics& graphics, int32_t x, int32_t y) const;
  virtual void draw(kgr_Graphics& graphics, const kts_Int2DVec& position) const;
  virtual void drawScaled(kgr_Graphics& graphics, int32_t x, int32_t y, int32_t width,
                          int32_t height) const;
  virtual void drawScaled(kgr_Graphics& graphics, const kts_IntRect& rect) const;
  virtual void toBitmap(kgr_Bitmap& bitmap) const;  // keeps the bitmap's pixel type

  // Becomes the image, or a section of it, in another size. Returns the part of the section that
  // the result shows: halving drops odd last columns and rows.
  virtual kts_IntRect scale(const kim_Image& image, int32_t width, int32_t height);
  virtual kts_IntRect scale(const kim_Image& image, const kts_IntRect& section, int32_t width,
                            int32_t height);

  // Sections may reach outside their image: its border pixels are repeated there. `copy` writes at
  // a position, clipped to this image, and leaves everything else as it is.
  virtual void assignSection(const kim_Image& image, const kts_IntRect& section);
  virtual void copy(int32_t x, int32_t y, const kim_Image& image);
  virtual void copy(const kts_Int2DVec& position, const kim_Image& image);
  virtual void copy(int32_t x, int32_t y, const kim_Image& image, const kts_IntRect& section);
  virtual void copy(const kts_Int2DVec& position, const kim_Image& image,
                    const kts_IntRect& section);

  // Becomes `image` rotated about a pixel, in radians. The picture wraps around at its edges.
  virtual void rotate(const kim_Image& image, float angle, int32_t x, int32_t y);
  virtual void rotate(const kim_Image& image, float angle, const kts_Int2DVec& centre);
  // Becomes `image` warped by an affine map from its coordinates to those of the result.
  virtual kim_Image& sampleAffine(const kim_Image& image, const kts_Float2DAlt& alt, int32_t width,
                                  int32_t height);
  virtual void mirror();  // left to right
  virtual void flip();    // top to bottom

  // The grey plane of a colour image that keeps one; null for all others.
  virtual const kim_Image* luminance() const { return nullptr; }

  // Set when a finder hands this image out while more faces of the picture wait. As long as
  // somebody else holds it then, the next picture must not overwrite it.
  kbs_OwnState<bool> isShared;
};

// Returns width * height. Fatal for a negative side or more than 2 GB of pixels.
int32_t kim_pixelCount(int32_t width, int32_t height, uint64_t pixelSize);
// Sizes the image for pixels that are about to be read, of `pixelBytes` each in binary form. Fatal
// when the rest of the stream is too short for them.
void kim_setSizeToRead(kim_Image& image, int32_t width, int32_t height, ksm_InStream& in,
                       uint64_t pixelBytes);

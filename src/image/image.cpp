/*
 * Gives the image interface its default behaviour. Overloads that take a position, a rectangle or
 * a whole image unpack it and call the virtual form with plain numbers, so a class needs to
 * override only that last form. Where the last form is not overridden, the call ends in
 * krt_fatal(). Two helpers at the end check sizes before memory is taken for them.
 */
#include "image/image.h"

#include "kernel/runtime/object_class.h"
#include "tensor/rect.h"

KBS_ABSTRACT_CLASS(kim_Image, kbs_Object);

kbs_Object& kim_Image::copy(const kbs_Object& other) { return assign(kbs_as<kim_Image>(other)); }

bool kim_Image::operator==(const kbs_Object& other) const {
  // The base comparison must come first, because the cast relies on it for the class of the other
  // object.
  return kbs_Object::operator==(other) && equal(static_cast<const kim_Image&>(other));
}

// Takes over no pixels, since there are none at this level; copy() above depends on the override.
kim_Image& kim_Image::assign(const kim_Image&) { return *this; }
bool kim_Image::equal(const kim_Image& image) const { return type() == image.type(); }

kim_Image& kim_Image::add(const kim_Image&) { krt_fatal(); }
kim_Image& kim_Image::subtract(const kim_Image&) { krt_fatal(); }
kim_Image& kim_Image::multiply(const kim_Image&) { krt_fatal(); }

void kim_Image::draw(kgr_Graphics&, int32_t, int32_t) const { krt_fatal(); }
// A class that overrides one draw() hides the other, unless it has a using declaration as
// kim_FloatImage does.
void kim_Image::draw(kgr_Graphics& graphics, const kts_Int2DVec& position) const {
  draw(graphics, position.x, position.y);
}
void kim_Image::drawScaled(kgr_Graphics&, int32_t, int32_t, int32_t, int32_t) const { krt_fatal(); }
void kim_Image::drawScaled(kgr_Graphics& graphics, const kts_IntRect& rect) const {
  drawScaled(graphics, rect.vecMin.x, rect.vecMin.y, rect.width(), rect.height());
}
void kim_Image::toBitmap(kgr_Bitmap&) const { krt_fatal(); }

static kts_IntRect whole(const kim_Image& image) {
  return kts_IntRect(0, 0, image.width(), image.height());
}

kts_IntRect kim_Image::scale(const kim_Image& image, int32_t width, int32_t height) {
  return scale(image, whole(image), width, height);
}
kts_IntRect kim_Image::scale(const kim_Image&, const kts_IntRect&, int32_t, int32_t) {
  krt_fatal();
}

void kim_Image::assignSection(const kim_Image&, const kts_IntRect&) { krt_fatal(); }
void kim_Image::copy(int32_t x, int32_t y, const kim_Image& image) {
  copy(x, y, image, whole(image));
}
// Passes through the two forms with x and y, the first of which adds the whole image as the
// section.
void kim_Image::copy(const kts_Int2DVec& position, const kim_Image& image) {
  copy(position.x, position.y, image);
}
void kim_Image::copy(int32_t, int32_t, const kim_Image&, const kts_IntRect&) { krt_fatal(); }
void kim_Image::copy(const kts_Int2DVec& position, const kim_Image& image,
                     const kts_IntRect& section) {
  copy(position.x, position.y, image, section);
}

void kim_Image::rotate(const kim_Image&, float, int32_t, int32_t) { krt_fatal(); }
void kim_Image::rotate(const kim_Image& image, float angle, const kts_Int2DVec& centre) {
  rotate(image, angle, centre.x, centre.y);
}
kim_Image& kim_Image::sampleAffine(const kim_Image&, const kts_Float2DAlt&, int32_t, int32_t) {
  krt_fatal();
}
void kim_Image::mirror() { krt_fatal(); }
void kim_Image::flip() { krt_fatal(); }

int32_t kim_pixelCount(int32_t width, int32_t height, uint64_t pixelSize) {
  // This must precede the casts, which would turn -1 into a huge number. Two sides below 2^31
  // cannot overflow the 64-bit product.
  krt_require(width >= 0 && height >= 0);
  const uint64_t count = uint64_t(width) * uint64_t(height);
  // Dividing the limit avoids a second product that might overflow. For 3-byte pixels it allows
  // 715827882, so 30000 x 30000 is fatal. The pixel size must not be 0.
  krt_require(count <= INT32_MAX / pixelSize);
  return int32_t(count);
}

void kim_setSizeToRead(kim_Image& image, int32_t width, int32_t height, ksm_InStream& in,
                       uint64_t pixelBytes) {
  // The length of a number in text varies, but it takes at least one character, so this is a lower
  // bound.
  if (in.isText()) pixelBytes = 1;
  const uint64_t count = uint64_t(kim_pixelCount(width, height, 1));
  // Checked before setSize(), so that a damaged size cannot claim memory for pixels the stream
  // does not have: 100 x 100 pixels of 4 bytes need 40000 bytes left.
  krt_require(count * pixelBytes <= uint64_t(in.bytesLeft()));
  image.setSize(width, height);
}

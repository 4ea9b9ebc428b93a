// The bodies of kim_TypedImage. Only the sources of image classes include this. Each specialises
// the traits of its class, then names the class with KIM_TYPED_IMAGE. Traits hold
//
//   struct Convert : kim_From<uint8_t, float> {     the pixels that assign takes
//     int32_t operator()(uint8_t pixel) const;      and what they become
//     int32_t operator()(float pixel) const;
//   };
//   using Section = kim_From<uint8_t>;              the pixels that copies of sections take
//   static constexpr bool mirrors = true;           mirror and flip
//   static constexpr const char* separator = ", ";  between the pixels of a row in text; a blank
//                                                   also stands behind the last one
//
// and, for the operations that the class supports:
//
//   struct Add : kim_From<uint8_t, float> {         likewise Subtract and Multiply
//     void operator()(int32_t& pixel, uint8_t other) const;
//     ...
//   };
//   struct Scaling, struct Rotation, struct Sampling   the rules of resample.h
//   static bool same(const kbs_Complex& a, const kbs_Complex& b);   equality within a tolerance
#pragma once

#include "image/image_ptr.h"
#include "image/resample.h"
#include "kernel/basic/version.h"
#include "kernel/runtime/object_class.h"

template <class Self>
struct kim_ImageTraits;

// The bytes of a pixel in a binary stream.
template <class Pixel>
inline constexpr uint64_t kim_streamBytes = sizeof(Pixel);
template <>
inline constexpr uint64_t kim_streamBytes<kbs_AbsPhase> = 6;

// The types of pixels that an operation takes. `visit` calls `use` with the image cast to its pixel
// type, and is fatal for a type that is not listed.
template <class... Pixels>
struct kim_From {
  template <class Use>
  static void visit(const kim_Image& image, const Use& use) {
    const int32_t type = image.type();
    const bool known = ((type == kim_pixelType<Pixels> &&
                         (use(static_cast<const kim_PixelImage<Pixels>&>(image)), true)) ||
                        ...);
    krt_require(known);
  }
};

// Combines each pixel with the one of the same index in another image.
template <class Operation, class Pixel>
void kim_combine(kim_PixelImage<Pixel>& image, const kim_Image& other) {
  Operation::visit(other, [&](const auto& source) {
    krt_require(source.size() >= image.size());
    const auto* in = source.data();
    Pixel* out = image.data();
    for (int32_t i = 0, size = image.size(); i < size; ++i) Operation()(out[i], in[i]);
  });
}

// A copy to read from while the image itself is written.
template <class Self, class Pixel>
krt_TmplPtr<Self> kim_copyOf(const kim_TypedImage<Self, Pixel>& image) {
  return krt_new<Self>(static_cast<const Self&>(image));
}

template <class Self, class Pixel>
kim_Image& kim_TypedImage<Self, Pixel>::assign(const kim_Image& image) {
  using Convert = typename kim_ImageTraits<Self>::Convert;
  if (&image == this) return *this;
  Convert::visit(image, [&](const auto& source) {
    this->setSize(source.width(), source.height());
    if (source.size() > 0)
      kim_copyRow(source.data(), source.size(), 0, source.size(), this->data(), Convert());
  });
  return *this;
}

template <class Self, class Pixel>
bool kim_TypedImage<Self, Pixel>::equal(const kim_Image& image) const {
  if (!kim_Image::equal(image)) return false;
  const kim_PixelImage<Pixel>& other = kim_pixels<Pixel>(image);
  if (this->width() != other.width() || this->height() != other.height()) return false;
  const Pixel* pixels = this->data();
  if constexpr (requires { kim_ImageTraits<Self>::same(*pixels, *pixels); })
    return std::equal(pixels, pixels + this->size(), other.data(), kim_ImageTraits<Self>::same);
  else
    return std::equal(pixels, pixels + this->size(), other.data());
}

template <class Self, class Pixel>
kim_Image& kim_TypedImage<Self, Pixel>::add(const kim_Image& image) {
  if constexpr (requires { typename kim_ImageTraits<Self>::Add; }) {
    kim_combine<typename kim_ImageTraits<Self>::Add>(*this, image);
    return *this;
  } else {
    return kim_Image::add(image);
  }
}

template <class Self, class Pixel>
kim_Image& kim_TypedImage<Self, Pixel>::subtract(const kim_Image& image) {
  if constexpr (requires { typename kim_ImageTraits<Self>::Subtract; }) {
    kim_combine<typename kim_ImageTraits<Self>::Subtract>(*this, image);
    return *this;
  } else {
    return kim_Image::subtract(image);
  }
}

template <class Self, class Pixel>
kim_Image& kim_TypedImage<Self, Pixel>::multiply(const kim_Image& image) {
  if constexpr (requires { typename kim_ImageTraits<Self>::Multiply; }) {
    kim_combine<typename kim_ImageTraits<Self>::Multiply>(*this, image);
    return *this;
  } else {
    return kim_Image::multiply(image);
  }
}

template <class Self, class Pixel>
void kim_TypedImage<Self, Pixel>::copy(int32_t x, int32_t y, const kim_Image& image,
                                       const kts_IntRect& section) {
  using Traits = kim_ImageTraits<Self>;
  if (image.size() == 0) return;
  if (&image == this) return copy(x, y, *kim_copyOf(*this), section);
  Traits::Section::visit(image, [&](const auto& source) {
    kim_copySection(source, section, *this, x, y, typename Traits::Convert());
  });
}

template <class Self, class Pixel>
void kim_TypedImage<Self, Pixel>::assignSection(const kim_Image& image,
                                                const kts_IntRect& section) {
  if (&image == this) return assignSection(*kim_copyOf(*this), section);
  const kts_Int2DVec size = kim_sectionSize(section);
  this->setSize(size.x, size.y);
  if (image.size() == 0) this->fill(Pixel());
  copy(0, 0, image, section);
}

template <class Self, class Pixel>
kts_IntRect kim_TypedImage<Self, Pixel>::scale(const kim_Image& image, const kts_IntRect& section,
                                               int32_t width, int32_t height) {
  using Traits = kim_ImageTraits<Self>;
  if constexpr (requires { typename Traits::Scaling; }) {
    const kts_Int2DVec size = kim_sectionSize(section);
    const bool nothing = size.x == 0 || size.y == 0 || image.size() == 0;
    if (nothing || width < 1 || height < 1) {
      const bool black = width > 0 && height > 0;
      this->setSize(black ? width : 0, black ? height : 0);
      this->fill(Pixel());
      return section;
    }
    if (&image == this) return scale(*kim_copyOf(*this), section, width, height);
    kts_IntRect covered;
    Traits::Section::visit(image, [&](const auto& source) {
      covered = kim_scaleSection<typename Traits::Scaling>(source, section, *this, width, height,
                                                           typename Traits::Convert());
    });
    return covered;
  } else {
    return kim_Image::scale(image, section, width, height);
  }
}

template <class Self, class Pixel>
void kim_TypedImage<Self, Pixel>::rotate(const kim_Image& image, float angle, int32_t x,
                                         int32_t y) {
  if constexpr (requires { typename kim_ImageTraits<Self>::Rotation; }) {
    if (&image == this) return rotate(*kim_copyOf(*this), angle, x, y);
    if (image.type() != this->type()) {
      Self converted;
      converted.assign(image);
      return rotate(converted, angle, x, y);
    }
    kim_rotate<typename kim_ImageTraits<Self>::Rotation>(kim_pixels<Pixel>(image), angle, x, y,
                                                         *this);
  } else {
    kim_Image::rotate(image, angle, x, y);
  }
}

template <class Self, class Pixel>
kim_Image& kim_TypedImage<Self, Pixel>::sampleAffine(const kim_Image& image,
                                                     const kts_Float2DAlt& alt, int32_t width,
                                                     int32_t height) {
  if constexpr (requires { typename kim_ImageTraits<Self>::Sampling; }) {
    if (&image == this) return sampleAffine(*kim_copyOf(*this), alt, width, height);
    if (image.type() != this->type()) {
      Self converted;
      converted.assign(image);
      return sampleAffine(converted, alt, width, height);
    }
    kim_sampleAffine<typename kim_ImageTraits<Self>::Sampling>(kim_pixels<Pixel>(image), alt, width,
                                                               height, *this);
    return *this;
  } else {
    return kim_Image::sampleAffine(image, alt, width, height);
  }
}

template <class Self, class Pixel>
void kim_TypedImage<Self, Pixel>::mirror() {
  if constexpr (!kim_ImageTraits<Self>::mirrors) return kim_Image::mirror();
  for (int32_t y = 0; y < this->filledRows(); ++y)
    std::reverse(this->row(y), this->row(y) + this->width());
}

template <class Self, class Pixel>
void kim_TypedImage<Self, Pixel>::flip() {
  if constexpr (!kim_ImageTraits<Self>::mirrors) return kim_Image::flip();
  for (int32_t y = 0; y < this->filledRows() / 2; ++y)
    std::swap_ranges(this->row(y), this->row(y + 1), this->row(this->height() - 1 - y));
}

// Text: "kim_FloatImage 1.00 width = 2", "height = 1" and the rows, a line each.
template <class Self, class Pixel>
ksm_OutStream& kim_TypedImage<Self, Pixel>::write(ksm_OutStream& out) const {
  const char* separator = kim_ImageTraits<Self>::separator;
  const bool closesRow = separator[0] == ' ';
  kim_Image::write(out);
  kbs_Version(100).write(out);
  if (out.isText()) out.writeText("width = ");
  out.writeI32(this->width());
  if (out.isText()) out.writeText("\nheight = ");
  out.writeI32(this->height());
  if (out.isText()) {
    for (int32_t y = 0; y < this->filledRows(); ++y) {
      out.writeText("\n");
      for (int32_t x = 0; x < this->width(); ++x) {
        kbs_writeValue(out, (*this)(x, y));
        if (closesRow || x + 1 < this->width()) out.writeText(separator);
      }
    }
    out.writeText("\n");
  } else if (kim_streamBytes<Pixel> == sizeof(Pixel)) {
    out.writeExact(this->data(), sizeof(Pixel), uint64_t(this->size()));
  } else {
    for (int32_t i = 0; i < this->size(); ++i) kbs_writeValue(out, this->data()[i]);
  }
  return out;
}

template <class Self, class Pixel>
ksm_InStream& kim_TypedImage<Self, Pixel>::read(ksm_InStream& in) {
  const char* separator = kim_ImageTraits<Self>::separator;
  const bool separated = separator[0] != ' ';
  kim_Image::read(in);
  kbs_Version version;
  version.read(in);
  kbs_Version(100).check(version);
  int32_t width;
  int32_t height;
  if (in.isText()) in.expectKeyword("width = ");
  in.readI32(width);
  if (in.isText()) in.expectKeyword("height = ");
  in.readI32(height);
  kim_setSizeToRead(*this, width, height, in, kim_streamBytes<Pixel>);
  if (in.isText()) {
    for (int32_t i = 0; i < this->size(); ++i) {
      if (separated && i % width > 0) in.expectKeyword(separator);
      kbs_readValue(in, this->data()[i]);
    }
  } else if (kim_streamBytes<Pixel> == sizeof(Pixel)) {
    in.readExact(this->data(), sizeof(Pixel), uint64_t(this->size()));
  } else {
    for (int32_t i = 0; i < this->size(); ++i) kbs_readValue(in, this->data()[i]);
  }
  return in;
}

#define KIM_TYPED_IMAGE(Self, Pixel)      \
  KBS_CLASS(Self, kim_PixelImage<Pixel>); \
  template class kim_TypedImage<Self, Pixel>

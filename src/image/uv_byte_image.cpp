#include "image/uv_byte_image.h"

#include "image/typed_image_class.h"
#include "kernel/runtime/messages.h"

template <>
struct kim_ImageTraits<kim_UVByteImage> {
  static constexpr bool mirrors = true;
  static constexpr const char* separator = ", ";

  struct Convert : kim_From<kbs_UV> {
    kbs_UV operator()(const kbs_UV& pixel) const { return pixel; }
  };
  using Section = Convert;
};

KIM_TYPED_IMAGE(kim_UVByteImage, kbs_UV);

void kim_UVByteImage::assignSection(const kim_Image& image, const kts_IntRect& section) {
  krt_require(&image != this);
  kim_TypedImage::assignSection(image, section);
}

void kim_UVByteImage::copy(int32_t x, int32_t y, const kim_Image& image,
                           const kts_IntRect& section) {
  if (image.size() == 0) return;
  krt_require(&image != this);
  const kts_Int2DVec size = kim_sectionSize(section);
  if ((x < 0 && int64_t(x) + size.x <= 0) || x >= width() ||
      (y < 0 && int64_t(y) + size.y <= 0) || y >= height()) {
    krt_warning(
        "%s:\nno section shared by destination and source rectangle",
        "void kim_UVByteImage::copy( int32 xA, int32 yA, const kim_Image& imageA, const "
        "kts_IntRect& sectionA )");
    return;
  }
  kim_TypedImage::copy(x, y, image, section);
}

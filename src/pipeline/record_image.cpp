#include "pipeline/record_image.h"

#include "image/segm_lc_byte_image.h"

static bool fit(const kim_UVByteImage& colours, const kim_Image& grey) {
  return colours.width() == grey.width() && colours.height() == grey.height();
}

kim_UVByteImage* kpi_recordColours(kbs_ObjectSet& items) {
  if (!items.contains(kpi_MAIN_UV_IMAGE)) return nullptr;
  auto* colours = items.ref(kpi_MAIN_UV_IMAGE).asOptional<kim_UVByteImage>();
  const auto& grey = items.elementAs<kim_Image>(kpi_MAIN_BYTE_IMAGE);
  return colours && fit(*colours, grey) ? colours : nullptr;
}

void kpi_dropOldColours(kpi_CommonDCR& record, const kim_Image& written) {
  if (record.findObject(kpi_MAIN_BYTE_IMAGE) == &written && kpi_recordColours(record.items()))
    record.items().remove(kpi_MAIN_UV_IMAGE);
}

void kpi_dropStrayColours(kbs_ObjectSet& items) {
  if (!items.contains(kpi_MAIN_UV_IMAGE)) return;
  const auto* colours = kbs_maybe<kim_UVByteImage>(items.element(kpi_MAIN_UV_IMAGE));
  if (!colours) return;
  for (int32_t i = 0; i < items.size(); ++i) {
    const auto* grey = kbs_maybe<kim_ByteImage>(items.element(items.idAt(i)));
    if (grey && fit(*colours, *grey)) return;
  }
  items.remove(kpi_MAIN_UV_IMAGE);
}

krt_TmplPtr<kim_Image> kpi_recordImage(kbs_ObjectSet& items, bool allowColor) {
  kim_UVByteImage* colours = allowColor ? kpi_recordColours(items) : nullptr;
  if (!colours) return krt_TmplPtr<kim_Image>(&items.elementAs<kim_Image>(kpi_MAIN_BYTE_IMAGE));
  const krt_TmplPtr<kim_SegmLCByteImage> image = krt_new<kim_SegmLCByteImage>();
  image->setImages(kim_ByteImagePtr(&items.elementAs<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE)),
                   kim_UVByteImagePtr(colours));
  return image;
}

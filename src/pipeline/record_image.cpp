#include "pipeline/record_image.h"

#include "image/segm_lc_byte_image.h"
#include "pipeline/object_id.h"

krt_TmplPtr<kim_Image> kpi_recordImage(kbs_ObjectSet& items, bool allowColor) {
  if (!allowColor || !items.contains(kpi_MAIN_UV_IMAGE))
    return krt_TmplPtr<kim_Image>(&items.elementAs<kim_Image>(kpi_MAIN_BYTE_IMAGE));
  const krt_TmplPtr<kim_SegmLCByteImage> colour = krt_new<kim_SegmLCByteImage>();
  colour->setImages(kim_ByteImagePtr(&items.elementAs<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE)),
                    kim_UVByteImagePtr(&items.elementAs<kim_UVByteImage>(kpi_MAIN_UV_IMAGE)));
  return colour;
}

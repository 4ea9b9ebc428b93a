// How a picture gets into a record: as a grey one, and with it the colours if it has any.
#include "image/byte_image.h"
#include "image/image_info.h"
#include "image/image_ptr.h"
#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"
#include "image/uv_byte_image.h"
#include "kernel/basic/string_list.h"
#include "kernel/basic/value_objs.h"
#include "pipeline/common_dcr.h"

void kpi_CommonDCR::setImage(const krt_TmplPtr<kim_Image>& image) {
  krt_require(bool(image));
  if (kbs_maybe<kim_ByteImage>(image.get())) {
    itemRef(kpi_MAIN_BYTE_IMAGE).object = image;
    items_->remove(kpi_MAIN_UV_IMAGE);
  } else if (auto* planes = kbs_maybe<kim_SegmLCByteImage>(image.get())) {
    itemRef(kpi_MAIN_BYTE_IMAGE).object = &planes->y();
    itemRef(kpi_MAIN_UV_IMAGE).object = &planes->uv();
  } else if (kbs_maybe<kim_RGBByteImage>(image.get())) {
    return setImageCopy(*image);
  } else {
    krt_fatal();
  }
  make<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO);
  make<kbs_StringObj>(kpi_IMAGE_TAG);
  make<kbs_IntObj>(kpi_IMAGE_ID);
  forgetPreprocessing();
  setApproved(true);
}

void kpi_CommonDCR::forgetPreprocessing() {
  if (auto* info = kbs_maybe<kim_ImageInfo>(findObject(kpi_MAIN_IMAGE_INFO)))
    info->backgroundSuppression = info->histogramEqualization = false;
}

void kpi_CommonDCR::setImageCopy(const kim_Image& image) {
  const kbs_ClassId* imageClass = &image.classId();
  if (kbs_maybe<kim_RGBByteImage>(&image)) imageClass = &kim_SegmLCByteImage::descriptor();
  kim_ImagePtr copy;
  copy.create(*imageClass);
  copy->assign(image);
  setImage(copy);
}

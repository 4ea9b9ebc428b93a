/*
 * Tones down a picture outside a chosen region and passes the result on with its image info.
 * inProcess() holds the inputs, creates the outputs, and then either copies the picture or runs
 * the suppressor on the polygon from region(). The flag in the output info records that the work
 * is done, which lets a later run that isn't enforced skip it.
 */
#include "pipeline/background_converter.h"

#include "image/byte_image.h"
#include "image/image_info.h"
#include "image/preprocess/relative_rect.h"
#include "kernel/runtime/object_class.h"
#include "tensor/polygon.h"

KBS_CLASS(kpi_BckSupCnv, kpi_Module);

void kpi_BckSupCnv::inProcess() {
  krt_require(outImageId != outImageInfoId);  // the second item would free the first
  // The inputs are held, since an output may take the place of one.
  const krt_TmplPtr<kim_Image> image = &record_.item<kim_Image>(inImageId);
  // Without an info id, a fresh object stands in, so the box and polygon sections then work on its
  // initial contents.
  krt_TmplPtr<kim_ImageInfo> info = krt_new<kim_ImageInfo>();
  if (inImageInfoId != kpi_UNUSED) info = &record_.item<kim_ImageInfo>(inImageInfoId);

  auto& out = record_.make<kim_ByteImage>(outImageId, image.get());
  kim_ImageInfo* outInfo = nullptr;
  if (outImageInfoId != kpi_UNUSED) {
    outInfo = &record_.make<kim_ImageInfo>(outImageInfoId);
    *outInfo = *info;
  }
  // Even when the work is skipped, the output picture and info are filled, so the output ids hold
  // valid copies.
  if (actionType != kpi_ENFORCE && info->backgroundSuppression) {
    out.assign(*image);
    return;
  }
  backgroundSuppressor.suppress(*image, region(*image, *info), out);
  if (outInfo) outInfo->backgroundSuppression = true;
}

kts_IntPolygon kpi_BckSupCnv::region(const kim_Image& image, const kim_ImageInfo& info) const {
  switch (imageSectionType) {
    case kpi_WHOLE_IMAGE:
      return kts_IntPolygon(
          kim_relativeRect(kts_IntRect(0, 0, image.width(), image.height()), subBoundingBox));
    // The polygon is used as it is; subBoundingBox narrows only the whole picture and the box.
    case kpi_BOUNDING_POLYGON:
      return kts_IntPolygon(info.boundingPolygon);
    case kpi_BOUNDING_BOX:
      return kts_IntPolygon(kim_relativeFloatRect(info.boundingBox, subBoundingBox));
    default:
      krt_fatal();
  }
}

void kpi_BckSupCnv::fields(kbs_FieldIo& io) {
  io.valueVersion(200);
  io("action type =        ", actionType, kpi_actionTypeNames);
  io("image section type = ", imageSectionType, kpi_sectionTypeNames);
  io.label("background suppression:");
  io.lineEnd();
  io.value(backgroundSuppressor);
  io.lineEnd();
  io("in image id =       ", inImageId, kpi_objectIdNames);
  io("in image info id =  ", inImageInfoId, kpi_objectIdNames);
  io("out image id =      ", outImageId, kpi_objectIdNames);
  io("out image info id = ", outImageInfoId, kpi_objectIdNames);
  io.label("sub bounding box:");
  io.lineEnd();
  subBoundingBox.fields(io);
  io.lineEnd();
  endComment(io);
}

/*
 * Equalizes the picture of a record and notes that in its image information. The region whose
 * histogram counts comes from the input information. Both outputs are made before the choice
 * between work and a plain copy, so later modules find them under the output ids either way.
 */
#include "pipeline/histogram_converter.h"

#include "image/byte_image.h"
#include "image/image_info.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kpi_HstEquCnv, kpi_Module);

void kpi_HstEquCnv::inProcess() {
  krt_require(outImageId != outImageInfoId);  // the second item would free the first
  // The inputs are held, since an output may take the place of one.
  const krt_TmplPtr<kim_Image> image = &record_.item<kim_Image>(inImageId);
  const krt_TmplPtr<kim_ImageInfo> info = &record_.item<kim_ImageInfo>(inImageInfoId);
  auto& out = record_.make<kim_ByteImage>(outImageId, image.get());
  auto& outInfo = record_.make<kim_ImageInfo>(outImageInfoId);
  outInfo = *info;
  // The flag has just come over from the input. Unless the work is enforced, a picture that was
  // equalized before is only copied, and its flag stays set.
  if (actionType != kpi_ENFORCE && outInfo.histogramEqualization) {
    out.assign(*image);
    return;
  }

  switch (imageSectionType) {
    case kpi_WHOLE_IMAGE:
      // The whole picture as a rectangle: 640 by 480 pixels give the corners 0, 0 and 640, 480.
      histogramEqualizer.equalizeRect(*image, kts_IntRect(0, 0, image->width(), image->height()),
                                      out);
      break;
    case kpi_BOUNDING_POLYGON:
      histogramEqualizer.equalizePolygon(*image, info->boundingPolygon, out);
      break;
    case kpi_BOUNDING_BOX:
      histogramEqualizer.equalizeRect(*image, kts_IntRect(info->boundingBox), out);
      break;
    default:
      krt_fatal();
  }
  // Set only after the work, so a later converter that doesn't enforce can skip it.
  outInfo.histogramEqualization = true;
}

void kpi_HstEquCnv::fields(kbs_FieldIo& io) {
  io.valueVersion(200);
  io("action type =           ", actionType, kpi_actionTypeNames);
  io("image section type =    ", imageSectionType, kpi_sectionTypeNames);
  io("in image id =           ", inImageId, kpi_objectIdNames);
  io("in image info id =      ", inImageInfoId, kpi_objectIdNames);
  io("out image id =          ", outImageId, kpi_objectIdNames);
  io("out image info id =     ", outImageInfoId, kpi_objectIdNames);
  io.label("histogram equalization:");
  io.lineEnd();
  io.value(histogramEqualizer);
  io.lineEnd();
  endComment(io);
}

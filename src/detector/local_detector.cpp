/*
 * Supplies the default path of the landmark detectors: an image goes through locateInImage to its
 * grey plane and on to locateInGrey, which is fatal, so a concrete detector has to override one of
 * the two.
 */
#include "detector/local_detector.h"

#include "image/segm_lc_byte_image.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qde_LocalDetector, kbs_Object);

bool qde_LocalDetector::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

float qde_LocalDetector::locateInImage(const kim_Image& image, const kgp_SpatialGraph& start,
                                       kgp_SpatialGraph& result) {
  return locateInGrey(kim_greyPlane(image), start, result);
}

float qde_LocalDetector::locateInGrey(const kim_ByteImage&, const kgp_SpatialGraph&,
                                      kgp_SpatialGraph&) {
  krt_fatal();
}

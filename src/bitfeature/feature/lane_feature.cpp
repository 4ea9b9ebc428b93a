/*
 * Streams the patch size under one of two label widths; when reading, a width outside 0 to
 * qbf_MAX_COLUMNS - 1 fails the check.
 */
#include "bitfeature/feature/lane_feature.h"

#include "kernel/basic/field_io.h"

void qbf_SizedFeature::sizeFields(kbs_FieldIo& io, LabelWidth labels) {
  io(labels == longLabels ? "patch width =     " : "patch width =  ", width_);
  io(labels == longLabels ? "patch height =    " : "patch height = ", height_);
  if (io.reading()) checkWidth();
}

void qbf_SizedFeature::checkWidth() const { krt_require(width_ >= 0 && width_ < qbf_MAX_COLUMNS); }

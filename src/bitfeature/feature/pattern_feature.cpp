/*
 * Streams the fields that pattern features share, in the fixed order version, patch size, data,
 * factor; checking the data length is left to callers.
 */
#include "bitfeature/feature/pattern_feature.h"

#include "kernel/basic/field_io.h"

void qbf_PatternFeature::patternFields(kbs_FieldIo& io, LabelWidth labels) {
  io.bareVersion(100);
  sizeFields(io, labels);
  dataField(io);
  factorField(io);
}

void qbf_PatternFeature::dataField(kbs_FieldIo& io) { io("data arr =        ", data_); }

void qbf_PatternFeature::factorField(kbs_FieldIo& io) { io("activity factor = ", activityFactor_); }

// For modules that work on landmarks and may be set to process records that aren't approved.
#pragma once

#include "pipeline/common_dcr.h"

// True for a picture in which a finder found nothing. A module lets it pass.
inline bool kpi_hasNoFace(const kpi_CommonDCR& record, int32_t graphId = kpi_MAIN_SPATIAL_GRAPH) {
  return !record.approved() && !record.findObject(graphId);
}

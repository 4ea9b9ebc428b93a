// A face answers at many neighbouring windows and scales. This makes one detection of those hits.
#pragma once

#include "detector/det_info.h"

struct qde_MergeParam {
  float overlapThr = 0;  // Hits that overlap by more than this share form a group.
  // A hit that is farther from the strongest of its group than one of these is left out.
  float outlierRollDev = 0;      // degrees
  float outlierLogScaleDev = 0;  // difference of the natural logarithms
  float outlierCenterDev = 0;    // window widths
};

// Merges the hits whose indices stand at members[first], ..., members[first + count - 1]: pose,
// centre and log scale are means weighted by activity; activities and hit counts add up; the
// channel is the most frequent one. `width` and `height` are the window size at scale 1.
qde_DetInfo qde_mergeDetections(const qde_MergeParam& param, int32_t width, int32_t height,
                                const qde_DetInfoArr& hits, const kbs_IntArr& members,
                                int32_t first, int32_t count);

// Replaces `out` by one record for each group of at least `minHits` overlapping hits, outliers
// included. The summed activity is squashed into the range from -1 to 1.
void qde_mergeHits(const qde_MergeParam& param, int32_t width, int32_t height,
                   const qde_DetInfoArr& hits, int32_t minHits, qde_DetInfoArr& out);

/*
 * Takes a grey picture from scan to finished faces. The channels are prepared only when the flag
 * in the work area is down, then the region is scanned, the hits are merged, and each face is
 * moved to image coordinates, refined in roll and given its mapped angles.
 */
#include "stagedfeature/grey/grey_detector.h"

#include "detector/pose_geometry.h"
#include "detector/scan_region.h"
#include "stagedfeature/angle_map.h"

// A region without area stands for the whole image. One that misses the image becomes empty.
static kts_IntRect clippedRegion(const kts_IntRect& region, const kim_ByteImage& image) {
  if (region.isEmpty()) return {0, 0, image.width(), image.height()};
  return qde_clippedRegion(region, image.width(), image.height());
}

float qlf_GreyDetector::refDistance() const {
  const float distance = qde_nodeDistance(refGraph(), refId1, refId2);
  // Scales are distances divided by this one, so 0 must not get through.
  krt_require(distance > 0);
  return distance;
}

int32_t qlf_GreyDetector::detectInGrey(const kim_ByteImage& image, const kts_IntRect& region,
                                       qde_DetInfoArr& out) {
  auto& [prepared, preparation, scan, refiner] = *work_;
  if (!prepared) {
    preparation = prepare();
    scan.setChannels(preparation.channels);
    prepared = true;
  }
  const kts_IntRect clipped = clippedRegion(region, image);
  scan.run(scanParam,
           {image, clipped, exclusions(), preparation.minScale, preparation.maxScale, scanInLanes});

  qde_mergeHits(mergeParam, patchWidth(), patchHeight(), scan.hits(), preparation.minHits, out);
  const bool found = out.size() > 0;
  if (!found) {
    // The list is empty here, so the appended window is element 0.
    out.append(scan.bestWindow());
    out[0].act = -1;
  }
  for (qde_DetInfo& face : out) {
    // The scan counts from the region's corner: an x of 12 in a region that starts at 100 becomes
    // 112.
    face.uls.x += float(clipped.vecMin.x);
    face.uls.y += float(clipped.vecMin.y);
    // Follows the shift because the refiner gets the whole image. gdx selects the main channel
    // that belongs to the face.
    if (found && rollRefinement)
      face.roll =
          refiner.refinedRoll(image, face, scan.mainChannels()[face.gdx], scanParam.patchSize);
    mapAngles<qlf_AngleMap>(face);
  }
  return out.size();
}

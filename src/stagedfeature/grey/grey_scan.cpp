/*
 * Climbs through the scales of a region and gathers the windows that the main channels accept,
 * plus the most confident window seen. At each scale the exclusions are converted first. Then
 * scanRow judges single windows or lanes_ judges whole bands, and both deliver their verdicts to
 * addHit. The pyramid carries the current scale and section, so a section must be started and slid
 * into place before any window is taken from it. setChannels has to come before run.
 */
#include "stagedfeature/grey/grey_scan.h"

#include <cfloat>

void qlf_GreyScan::setChannels(const qlf_ScanChannels& channels) {
  channels_ = channels;
  lanes_.setChannels(channels);
}

void qlf_GreyScan::run(const qlf_GreyScanParam& param, const Task& task) {
  hits_.setSize(0);
  best_ = qde_DetInfo();
  // Confidences can be negative, so the search for the best window starts below them. If nothing
  // is scanned, this value remains.
  best_.act = -FLT_MAX;
  if (channels_.main->size() == 0) return;

  param_ = param;
  grid_.step = channels_.gridStep();
  grid_.reach = grid_.step >> 1;
  grid_.minVariance = param.minVariance;
  krt_require(grid_.step >= 1 && param.patchSize.width >= 1 && param.patchSize.height >= 1);
  if (task.region.isEmpty()) return;

  krt_require(param.sectionHeight <= 0 || param.sectionHeight >= param.patchSize.height);
  pyramid_.prepareImage(param, task.image, task.region, task.minScale);
  float endScale = pyramid_.effectiveMaxScale();
  if (task.maxScale >= 0) endScale = std::min(endScale, task.maxScale);
  while (true) {
    placeExclusions(task);
    scanScale(task.inLanes && lanes_.suitsChannels());
    const float nextScale = pyramid_.scale() * param.scaleStep;
    if (nextScale >= endScale) return;
    // A scale step of 1 or less would keep the loop from ever reaching endScale.
    krt_require(nextScale > pyramid_.scale());
    pyramid_.setScale(nextScale);
  }
}

void qlf_GreyScan::placeExclusions(const Task& task) {
  // Turns a rectangle into the range of window corners to skip. With scale 2, patch side 20 and
  // border 4, columns 100 to 140 become 100 / 2 - 20 + 4 = 34 up to 140 / 2 + 4 = 74.
  const auto scaled = [&](int32_t inRegion, int32_t patchSide, int32_t border) {
    return krt_roundToInt32(float(inRegion) / pyramid_.scale() - float(patchSide) + float(border));
  };
  grid_.exclusions.setSize(0);
  for (kts_IntRect rect : task.exclusions) {
    if (rect.intersect(rect, task.region).isEmpty()) continue;
    const kts_Int2DVec min = rect.vecMin - task.region.vecMin;
    const kts_Int2DVec max = rect.vecMax - task.region.vecMin;
    grid_.exclusions.append({scaled(min.x, param_.patchSize.width, param_.borderWidth),
                             scaled(min.y, param_.patchSize.height, param_.borderHeight),
                             scaled(max.x, 0, param_.borderWidth),
                             scaled(max.y, 0, param_.borderHeight)});
  }
}

void qlf_GreyScan::scanScale(bool inLanes) {
  const int32_t spareColumns = pyramid_.scaledImage().width() - param_.patchSize.width;
  const int32_t spareRows = pyramid_.scaledImage().height() - param_.patchSize.height;
  if (spareColumns <= 0 || spareRows <= 0) return;
  // Leaves room for the neighbours of the last grid point. Width 100, patch 24 and reach 1 give
  // 75, and the neighbour at 76 ends exactly at column 100.
  grid_.lastX = spareColumns - grid_.reach;
  grid_.lastY = spareRows - grid_.reach;
  if (grid_.lastY < grid_.reach) return;

  int32_t sectionHeight = param_.sectionHeight;
  int32_t rowsNeeded = param_.patchSize.height + 2 * grid_.reach;
  krt_require(sectionHeight <= 0 || sectionHeight >= rowsNeeded);
  // Whole integral images of an enlarged photograph would not fit the memory, nor any the caches.
  if (sectionHeight <= 0) {
    sectionHeight = lanes_.rowsRead(grid_, param_.patchSize.height);
    // A band wants the whole section. The plain loop needs only the rows around one grid row, so
    // the height of a band is left over.
    rowsNeeded = inLanes ? sectionHeight : sectionHeight - qlf_LaneScan::bandHeight;
  }
  pyramid_.startSection(sectionHeight);

  for (int32_t y = grid_.reach; y <= grid_.lastY;) {
    pyramid_.slideSection(y - grid_.reach, rowsNeeded);
    if (inLanes) {
      y = lanes_.scanBand(pyramid_, grid_, y, *this);
    } else {
      scanRow(y);
      y += grid_.step;
    }
  }
}

void qlf_GreyScan::scanRow(int32_t y) {
  for (int32_t x = grid_.reach; x <= grid_.lastX; x += grid_.step) {
    const qlf_Patch window = pyramid_.windowAt(x, y);
    if (!channels_.twoStage()) {
      channels_.main->evaluateAll(window, *this);
    } else if (!grid_.excludes(x, y) &&
               channels_.pre->evaluateGated(window, grid_.minVariance) > 0) {
      // The main channels are opened by what the pre channels just found, so this must follow
      // evaluateGated.
      channels_.openMain();
      grid_.forEachAround(x, y, [&](int32_t nearX, int32_t nearY) {
        channels_.main->evaluateHits(pyramid_.windowAt(nearX, nearY), *this);
      });
    }
  }
}

void qlf_GreyScan::addHit(const qlf_Patch& window, const qlf_Opinion& verdict,
                          const qlf_Specs& specs, int32_t channelIndex) {
  const bool accepted = verdict.status != qsf_Verdict::rejected;
  // A rejected window may be the best one too. Among equals the first stays.
  const bool best = verdict.confidence > best_.act;
  if (!accepted && !best) return;
  const float scale = pyramid_.scale();
  // Undoes the border and the scale: column 34 with border 4 at scale 2 is column 60 of the
  // region.
  const kts_Float3DVec corner(float(window.x - param_.borderWidth) * scale,
                              float(window.y - param_.borderHeight) * scale, scale);
  const qde_DetInfo hit(corner, verdict.confidence, specs.tilt, specs.pan, specs.roll, channelIndex,
                        verdict.hit);
  if (accepted) hits_.append(hit);
  if (best) best_ = hit;
}

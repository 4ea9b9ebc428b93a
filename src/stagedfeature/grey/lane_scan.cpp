/*
 * Judges a band of grid rows in bulk yet reports as if window by window. scanBand first writes a
 * list of requests, either for the whole grid or for the surroundings of the grid points that the
 * pre channels let pass. Each main channel then answers its own requests together, and report
 * walks the list in its original order. The band's arrays, survivors_ and marks_ are scratch space
 * that one channel after the other overwrites, so answers must be copied into the requests before
 * the next channel runs.
 */
#include "stagedfeature/grey/lane_scan.h"

namespace {

// The lanes of the run that starts at x which lie before column `end`.
uint32_t lanesBefore(int32_t end, int32_t x, int32_t lanes) {
  // For end 10, x 6 and 8 lanes this is (1 << 4) - 1, the lowest four bits. An end at or before x
  // gives 0.
  return (1u << std::clamp<int64_t>(int64_t(end) - x, 0, lanes)) - 1;
}

// Rectangles are half open. One from column 8 to 11, seen from x = 6, sets bits 2, 3 and 4.
uint32_t excludedLanes(const qlf_ScanGrid& grid, int32_t x, int32_t y, int32_t lanes) {
  uint32_t excluded = 0;
  for (const kts_IntRect& rect : grid.exclusions)
    if (rect.vecMin.y <= y && y < rect.vecMax.y)
      excluded |= lanesBefore(rect.vecMax.x, x, lanes) & ~lanesBefore(rect.vecMin.x, x, lanes);
  return excluded;
}

}  // namespace

void qlf_LaneScan::setChannels(const qlf_ScanChannels& channels) {
  channels_ = channels;
  pre_.setSize(channels.pre->size());
  for (int32_t i = 0; i < pre_.size(); ++i) pre_[i].assign((*channels.pre)[i]);
  main_.setSize(channels.main->size());
  for (int32_t i = 0; i < main_.size(); ++i) main_[i].cascade.assign((*channels.main)[i]);
  // In two stages only the pre channels count here, since report evaluates the windows of an
  // unusable main channel singly.
  suitsChannels_ =
      channels.twoStage()
          ? std::all_of(pre_.begin(), pre_.end(), [](auto& pre) { return pre.usable(); })
          : std::all_of(main_.begin(), main_.end(),
                        [](auto& main) { return main.cascade.usable(); });
}

int32_t qlf_LaneScan::rowsRead(const qlf_ScanGrid& grid, int32_t patchHeight) const {
  const int32_t tallest = std::max(
      {patchHeight, channels_.pre->tallestFootprint(), channels_.main->tallestFootprint()});
  // The sum is taken in 64 bits and capped, so a huge footprint cannot overflow it.
  return int32_t(std::min<int64_t>(int64_t(tallest) + 2 * grid.reach + bandHeight, INT32_MAX));
}

int32_t qlf_LaneScan::scanBand(const qlf_ScanPyramid& pyramid, const qlf_ScanGrid& grid,
                               int32_t firstY, qsf_HitSink<qlf_GreyFamily>& sink) {
  // The band begins `reach` rows above the first grid row, so that neighbours above it get window
  // numbers too.
  const qlf_Patch corner = pyramid.windowAt(0, firstY - grid.reach);
  // The last row whose lower neighbours still fit: a section ending at 200, height 24 and reach 2
  // give 174, and 174 + 2 + 24 = 200.
  const int32_t lastInSection = pyramid.sectionEnd() - corner.height - grid.reach;
  const int32_t lastY = std::min(firstY + bandHeight - 1, lastInSection);
  band_.reset(corner, lastY + grid.reach + 1 - corner.y);
  requests_.setSize(0);
  for (MainChannel& channel : main_) channel.requests.setSize(0);

  if (channels_.twoStage()) {
    listGridPoints(grid, firstY, lastY);
    runPreChannels(grid);
    requestAroundPreHits(grid);
  } else {
    requestGrid(grid, firstY, lastY);
  }
  for (const MainChannel& channel : main_) answerRequests(channel);
  report(pyramid, sink);
  // Keeps the next band on the same grid. From row 2 with step 4 and lastY 65, the last grid row
  // is 62 and the next is 66.
  const int32_t lastGridRow = lastY - (lastY - firstY) % grid.step;
  return lastGridRow + grid.step;
}

// A footprint may be larger than the patch and stick out of the image although the window lies
// inside.
bool qlf_LaneScan::hasRoom(int32_t x, int32_t y, qsf_Footprint footprint) const {
  return footprint.width <= band_.origin.imgWidth - x &&
         footprint.height <= band_.origin.imgHeight - y;
}

void qlf_LaneScan::listGridPoints(const qlf_ScanGrid& grid, int32_t firstY, int32_t lastY) {
  band_.startRuns(gridPoints_);
  const int32_t lanes = gridPoints_.lanes();
  uint32_t onGrid = 0;  // the lanes of a run that are grid points, if its first one is
  int32_t runStep = 0;  // from there to the first grid point beyond the run
  // With 4 lanes and step 3, bits 0 and 3 are set and runStep ends at 6, the next grid point that
  // the run does not cover.
  for (; runStep < lanes; runStep += grid.step) onGrid |= 1u << runStep;

  for (int32_t y = firstY; y <= lastY; y += grid.step) {
    for (int32_t x = grid.reach; x <= grid.lastX; x += runStep) {
      const uint32_t inRow = onGrid & lanesBefore(grid.lastX + 1, x, lanes);
      gridPoints_.add(band_.windowAt(x, y), inRow & ~excludedLanes(grid, x, y, lanes));
    }
  }
}

void qlf_LaneScan::runPreChannels(const qlf_ScanGrid& grid) {
  // One gate serves all pre channels. It also fills in the norms, which thin reads but does not
  // compute.
  band_.gate(gridPoints_, channels_.pre->invArea(), grid.minVariance);
  preHits_.setSize(0);
  for (int32_t channel = 0; channel < pre_.size(); ++channel) {
    // Each channel starts again from all gated points, because one window may be a hit of several
    // channels.
    survivors_.assign(gridPoints_);
    const qsf_Footprint footprint = channels_.pre->footprint(channel);
    if (footprint.width > band_.origin.width || footprint.height > band_.origin.height)
      survivors_.keepIf(
          [&](int32_t at) { return hasRoom(band_.xOf(at), band_.yOf(at), footprint); });
    pre_[channel].thin(band_, survivors_);
    survivors_.forEach([&](int32_t window) { preHits_.append({window, channel}); });
  }
  // Hits arrive channel by channel. Sorting by window, then channel, restores the scan order and
  // puts the hits of one window side by side.
  std::sort(preHits_.begin(), preHits_.end());
}

void qlf_LaneScan::requestAroundPreHits(const qlf_ScanGrid& grid) {
  for (const PreHit* hit = preHits_.begin(); hit != preHits_.end();) {
    const int32_t window = hit->window;
    channels_.pre->hitIndices.setSize(0);
    // Collects all channels of this window before openMain is called. This loop also moves the
    // outer one on.
    for (; hit != preHits_.end() && hit->window == window; ++hit)
      channels_.pre->hitIndices.append(hit->channel);
    channels_.openMain();
    grid.forEachAround(band_.xOf(window), band_.yOf(window), [&](int32_t x, int32_t y) {
      for (const int32_t channel : channels_.main->hitIndices) request(x, y, channel);
    });
  }
}

void qlf_LaneScan::requestGrid(const qlf_ScanGrid& grid, int32_t firstY, int32_t lastY) {
  for (int32_t y = firstY; y <= lastY; y += grid.step)
    for (int32_t x = grid.reach; x <= grid.lastX; x += grid.step)
      for (int32_t channel = 0; channel < main_.size(); ++channel) request(x, y, channel);
}

void qlf_LaneScan::request(int32_t x, int32_t y, int32_t channel) {
  if (!hasRoom(x, y, channels_.main->footprint(channel))) return;
  // The size before the append is the index that the new request will get.
  main_[channel].requests.append(requests_.size());
  requests_.append({x, y, channel});
}

void qlf_LaneScan::answerRequests(const MainChannel& channel) {
  if (!channel.cascade.usable() || channel.requests.size() == 0) return;
  const auto windowOf = [&](int32_t i) { return band_.windowAt(requests_[i].x, requests_[i].y); };

  // The windows around neighbouring grid points interleave, and some are asked for twice.
  marks_.reset(band_.windows);
  for (const int32_t i : channel.requests) marks_.insert(windowOf(i));
  band_.startRuns(survivors_);
  marks_.addTo(survivors_);
  channel.cascade.judge(band_, survivors_);

  // The marks now change meaning, from windows asked for to windows that passed.
  marks_.reset(band_.windows);
  survivors_.forEach([&](int32_t window) { marks_.insert(window); });
  for (const int32_t i : channel.requests) {
    requests_[i].status =
        marks_.contains(windowOf(i)) ? qsf_Verdict::passed : qsf_Verdict::rejected;
    // Rejected windows need their confidence as well, since the sink may keep one as the best.
    requests_[i].confidence = band_.confidence[windowOf(i)];
  }
}

void qlf_LaneScan::report(const qlf_ScanPyramid& pyramid, qsf_HitSink<qlf_GreyFamily>& sink) const {
  for (const Request& request : requests_) {
    const qlf_Patch window = pyramid.windowAt(request.x, request.y);
    const qlf_Feature& channel = (*channels_.main)[request.channel];
    qlf_Opinion verdict;
    verdict.status = request.status;
    verdict.confidence = request.confidence;
    if (!main_[request.channel].cascade.usable()) channel.evaluate(window, verdict);
    sink.addHit(window, verdict, channel.specs(), request.channel);
  }
}

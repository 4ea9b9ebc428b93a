/*
 * Moves a cue over a grid of places around its node and keeps the best score with its displacement
 * from the node. `scan` does this afresh for one node. When the cache is on, dispRelatePoints goes
 * through scanCached instead, which takes the part of the window that overlaps the node's previous
 * one from memory. Setting a graph or an image decides anew whether the cache is on, and empties
 * it if so.
 */
#include "cue/scan_disp_relator.h"

#include <cmath>

#include "cue/cue_collection.h"
#include "geometry/cluster3d.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kvc_ScanDispGraphImageRelator, kvc_GraphImageRelator);

// Copies the settings only. The cached similarities belong to the graph and image of their own
// object.
kvc_ScanDispGraphImageRelator& kvc_ScanDispGraphImageRelator::operator=(
    const kvc_ScanDispGraphImageRelator& other) {
  scanWidth = other.scanWidth;
  scanStep = other.scanStep;
  useCache = other.useCache;
  return *this;
}

namespace {

// The best place so far; a later one has to be better.
struct Best {
  kts_Float2DVec place;
  float sim;

  void offer(float x, float y, float value) {
    if (value > sim) {
      sim = value;
      place = {x, y};
    }
  }
};

// The next grid line. A step too small to advance is fatal, since the scan would never end.
float advance(float at, float step) {
  const float next = at + step;
  // Step 0 fails here, and so does step 1 at 16777216, where a float can't hold the next whole
  // number.
  krt_require(next > at);
  return next;
}

}  // namespace

float kvc_ScanDispGraphImageRelator::scan(const kvc_Cue& cue, const kts_Float2DVec& p,
                                          const kvc_CueImage& image, kts_Float2DVec& disp) const {
  const auto similarityAt = [&](float x, float y) { return cue.similarity(image.cueAt(x, y)); };
  // The node's own place is scored first, so it wins ties: where all scores are equal, the
  // displacement is 0.
  Best best = {p, similarityAt(p.x, p.y)};
  if (scanWidth > 0) {
    const double half = scanWidth * 0.5;
    // The far edges are not part of the window. With p.x = 10, width 4 and step 1 the columns are
    // 8, 9, 10 and 11.
    const float left = float(p.x - half), right = float(p.x + half);
    const float bottom = float(p.y + half);
    for (float y = float(p.y - half); y < bottom; y = advance(y, scanStep))
      for (float x = left; x < right; x = advance(x, scanStep))
        best.offer(x, y, similarityAt(x, y));
  }
  disp = best.place - p;
  return best.sim;
}

float kvc_ScanDispGraphImageRelator::dispRelateGraph(const kvc_CueGraph& graph,
                                                     const kge_Cluster2D& positions,
                                                     const kvc_CueImage& image,
                                                     kts_Float2DVecArr& disp,
                                                     kbs_FloatArr& sims) const {
  const kvc_CueCollection& cues = graph.cues();
  // Position i is paired with cue i. Surplus cues are ignored, but a position without a cue is
  // fatal.
  krt_require(cues.size() >= positions.size());
  disp.setSize(positions.size());
  sims.setSize(positions.size());
  for (int32_t i = 0; i < positions.size(); ++i)
    sims[i] = scan(cues.element(i), positions[i], image, disp[i]);
  return sims.mean();
}

float kvc_ScanDispGraphImageRelator::nodeDispSimilarity(int32_t i, const kts_Float2DVec& p,
                                                        kts_Float2DVec& disp) const {
  return scan(nodeCue(i), p, image(), disp);
}

void kvc_ScanDispGraphImageRelator::ScanCache::reset(int32_t nodes, int32_t side) {
  // Worked out in double, so that a product too large for int32 is noticed before the conversion.
  // 50 nodes with side 20 need 51 * 400 = 20400 values, the last 400 as scratch space.
  const double values = (nodes + 1.0) * side * side;
  krt_require(side >= 0 && values <= INT32_MAX);
  side_ = side;
  nodes_.setSize(nodes);
  // Sets each sim to 0, which marks the windows as unknown; their old values are then never read.
  nodes_.fill({});
  values_.setSize(int32_t(values));
}

int32_t kvc_ScanDispGraphImageRelator::windowSide() const {
  // Rounded up to match the number of steps in `scan`: width 4.5 has columns at offsets 0 to 4, so
  // the side is 5.
  return scanWidth > 0 ? krt_toInt32(std::ceil(scanWidth)) : 0;
}

// Runs before the new graph or image is stored, so the cache is on only from the second image.
void kvc_ScanDispGraphImageRelator::prepareCache() {
  // Overlaps are found by shifts of whole pixels, which takes a step of 1 and an image without
  // sub-pixel precision.
  cache_.on =
      useCache && holdsBoth() && scanStep == 1 && scanWidth > 0 && !image().subPixelPrecision();
  if (cache_.on) cache_.reset(graph().cluster().size(), windowSide());
}

void kvc_ScanDispGraphImageRelator::setGraph(const krt_TmplPtr<kvc_CueGraph>& graph) {
  prepareCache();
  kvc_GraphImageRelator::setGraph(graph);
}

void kvc_ScanDispGraphImageRelator::setImage(const krt_TmplPtr<kvc_CueImage>& image) {
  // Similarities from the previous image must not be reused for this one, so the cache is emptied
  // or turned off.
  prepareCache();
  kvc_GraphImageRelator::setImage(image);
}

float kvc_ScanDispGraphImageRelator::dispRelatePoints(const kge_Cluster2D& positions,
                                                      kts_Float2DVecArr& disp, kbs_FloatArr& sims) {
  if (!cache_.on) return dispRelateGraph(graph(), positions, image(), disp, sims);
  const int32_t count = positions.size();
  // The graph or the width may have changed since the cache was made.
  if (count > cache_.size() || windowSide() != cache_.side())
    cache_.reset(std::max(count, cache_.size()), windowSide());
  disp.setSize(count);
  sims.setSize(count);
  for (int32_t i = 0; i < count; ++i) {
    scanCached(i, positions[i]);
    disp[i] = cache_[i].disp;
    sims[i] = cache_[i].sim;
  }
  return sims.mean();
}

// Brings the window of node i up to date for place p. If the origin moves from (10, 20) to (13,
// 20), dx is 3 and new column c is old column c + 3. With side 8, columns 0 to 4 are copied and 5
// to 7 are computed.
void kvc_ScanDispGraphImageRelator::scanCached(int32_t i, const kts_Float2DVec& p) {
  const auto moved = [](float to, float from) {
    return int16_t(krt_roundToInt32(to)) - int16_t(krt_roundToInt32(from));
  };
  ScanCache::Node& node = cache_[i];
  const int32_t side = cache_.side();
  const kts_Float2DVec origin(float(p.x - scanWidth * 0.5), float(p.y - scanWidth * 0.5));
  const int32_t dx = moved(origin.x, node.origin.x), dy = moved(origin.y, node.origin.y);
  // A node whose best score is exactly 0 also counts as unknown and is scanned in full again.
  const bool known = node.sim != 0;
  // A move that rounds to no pixels keeps the stored displacement and score.
  if (known && dx == 0 && dy == 0) return;

  const kvc_Cue& cue = nodeCue(i);
  const kvc_CueImage& picture = image();
  const auto similarityAt = [&](float x, float y) { return cue.similarity(picture.cueAt(x, y)); };
  const auto inside = [&](int32_t at) { return at >= 0 && at < side; };
  float* const window = cache_.window(i);
  // The new window is built apart from the old one, which is still being read. With dx = -1,
  // column 1 needs old column 0, which writing in place would already have replaced.
  float* const next = cache_.scratch();
  // Computed directly, since p need not lie on the grid: p.x = 10 with width 5 gives columns 7.5,
  // 8.5 and so on.
  Best best = {p, similarityAt(p.x, p.y)};
  for (int32_t row = 0; row < side; ++row) {
    const float y = float(row) + origin.y;
    for (int32_t column = 0; column < side; ++column) {
      const float x = float(column) + origin.x;
      const float value = known && inside(dy + row) && inside(dx + column)
                              ? window[int64_t(dy + row) * side + dx + column]
                              : similarityAt(x, y);
      next[int64_t(row) * side + column] = value;
      // Reused values compete too, because the old best place may have left the window.
      best.offer(x, y, value);
    }
  }
  std::copy_n(next, int64_t(side) * side, window);
  node = {origin, best.place - p, best.sim};
}

void kvc_ScanDispGraphImageRelator::fields(kbs_FieldIo& io) {
  const int32_t version = io.version(101);
  io("scan width = ", scanWidth);
  io("scan step =  ", scanStep);
  if (version > 100) io("use cache = ", useCache);
}

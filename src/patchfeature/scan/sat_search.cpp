/*
 * Runs the listed features over the scales of a picture and turns the raw hits into the final
 * detections. `forEachScale` clips the region, starts the scanner and calls back once for each
 * scale; `detect` and `detectPose` gather the hits there and merge them across scales. The
 * strongest window is tracked along the way, so that `finish` has something to report when no
 * detection holds. The settings must have been passed to `setUpScanner` and the features listed
 * before a search.
 */
#include "patchfeature/scan/sat_search.h"

#include <algorithm>
#include <cfloat>

#include "detector/scan_region.h"
#include "kernel/basic/squash.h"
#include "patchfeature/scan/pose_feature.h"
#include "patchfeature/scan/sat_feature.h"

// Nothing is taken over, because the source's list belongs to the source's model. The owner has to
// prepare again from its own settings.
qpf_SatSearch& qpf_SatSearch::operator=(const qpf_SatSearch&) {
  forgetModel();
  return *this;
}

void qpf_SatSearch::forgetModel() {
  prepared = false;
  features.clear();
}

void qpf_SatSearch::setUpScanner(qpf_SatDetectorSettings& settings) {
  // The defaults are written into the settings, so these show the range in force. Changing a
  // default later has no effect until the scales are -1 again.
  if (settings.minScale == -1) settings.minScale = settings.minDefScale;
  if (settings.maxScale == -1) settings.maxScale = settings.maxDefScale;
  scanner_.minScale = settings.minScale;
  scanner_.maxScale = settings.maxScale;
  scanner_.scaleStep = settings.scaleStep;
  scanner_.borderWidth = settings.borderWidth;
  scanner_.borderHeight = settings.borderHeight;
  scanner_.patchWidth = settings.windowWidth();
  scanner_.patchHeight = settings.windowHeight();
  krt_require(scanner_.patchWidth != -1 && scanner_.patchHeight != -1);
}

void qpf_SatSearch::compactFeatures(const qpf_SatDetectorSettings& settings) {
  if (!settings.compactFeatures) return;
  krt_require(settings.minContrast >= 1);
  // Features of other classes are passed over and stay as they are.
  for (const kbs_ObjectRef& feature : features) {
    if (auto* twoStage = kbs_maybe<qpf_SatFeature>(feature.object.get()))
      twoStage->compactFeatures();
    else if (auto* pose = kbs_maybe<qpf_PoseFeature>(feature.object.get()))
      pose->compactFeatures();
  }
}

bool qpf_SatSearch::setRollRange(const qpf_SatDetectorSettings& settings,
                                 const qpf_RollRange& range) {
  prepared = false;
  const bool canRoll = settings.hasRollSteps();
  // A range is only kept for features with roll steps; for a single upright feature
  // `qpf_SatFeature` would treat it as fatal.
  rollRange_ = canRoll ? range : qpf_RollRange();
  return canRoll;
}

const kgp_SpatialGraph& qpf_SatSearch::refGraph(const qpf_SatDetectorSettings& settings,
                                                int32_t feature) const {
  const auto& member = features.elementAs<qpf_Feature>(feature);
  if (member.hasRefGraph()) return member.refGraph();
  // The graph in the settings only stands in for the first feature. Another one without its own
  // graph is fatal, rather than given landmarks that don't belong to it.
  krt_require(feature == 0);
  return settings.refGraph.as<kgp_SpatialGraph>();
}

void qpf_SatSearch::releaseBuffers() {
  // The model and the roll range survive, but the next detection goes through the preparation
  // again.
  prepared = false;
  scanner_.releaseBuffers();
  scaleHits_.clearArr();
}

template <class ScanScale>
void qpf_SatSearch::forEachScale(const qpf_SatDetectorSettings& settings,
                                 const kim_ByteImage& image, const kts_IntRect& region,
                                 const ScanScale& scanScale) {
  krt_require(bool(settings.feature));
  // Reset before the early return below, so that a region beside the picture can't report the best
  // window of an earlier search.
  best_ = qde_DetInfo();
  best_.act = -FLT_MAX;

  kts_IntRect clipped;
  // An empty region skips the clipping and reaches the scanner empty, which stands for the whole
  // picture.
  if (!region.isEmpty()) clipped = qde_clippedRegion(region, image.width(), image.height());
  origin_ = clipped.vecMin;
  // The scanner would take what is left of a region beside the picture for the whole picture.
  if (!region.isEmpty() && (clipped.width() <= 0 || clipped.height() <= 0)) return;

  scanner_.init(image, clipped);
  const float contrastThreshold = qpf_contrastThreshold(scanner_.patchSize(), settings.minContrast);
  // The window must be smaller than the padded picture on both sides. This also guards the first
  // scale, which the scanner sets without a check, so a tiny picture isn't scanned at all.
  while (scanner_.paddedWidth() > scanner_.patchWidth &&
         scanner_.paddedHeight() > scanner_.patchHeight) {
    scanScale(contrastThreshold);
    if (!scanner_.nextScale()) break;
  }
}

void qpf_SatSearch::scanScale(qpf_Feature& feature, float overlapThreshold,
                              float contrastThreshold) {
  // The two-stage feature clears the hits, merges them and handles the rolls itself. A plain
  // feature is run as one channel without a pre scan, and its overlaps stay until `detect` merges
  // them.
  if (auto* twoStage = kbs_maybe<qpf_SatFeature>(&feature))
    return twoStage->scan(scanner_, rollRange_.start, rollRange_.width, overlapThreshold,
                          contrastThreshold, scaleHits_, best_);
  const qpf_ScanChannel channel{&feature};
  scaleHits_.setSize(0);
  blockScan_.run(scanner_, qpf_PreScan(), {&channel, 1}, contrastThreshold, scaleHits_, best_);
}

int32_t qpf_SatSearch::detect(const qpf_SatDetectorSettings& settings, const kim_ByteImage& image,
                              const kts_IntRect& region, qde_DetInfoArr& out) {
  out.setSize(0);
  forEachScale(settings, image, region, [&](float contrastThreshold) {
    for (int32_t k = 0; k < features.size(); ++k) {
      scanScale(features.elementAs<qpf_Feature>(k), settings.overlapThr, contrastThreshold);
      // The scan can't know its place in the list, so the index is put in before the next feature
      // overwrites the shared hits.
      for (qde_DetInfo& hit : scaleHits_) hit.gdx = k;
      out.append(scaleHits_);
    }
  });
  // This second merge works across features and scales; the one inside a two-stage scan has only
  // seen a single scale.
  if (settings.overlapThr < 1)
    out.suppressOverlaps(settings.overlapThr, scanner_.patchWidth, scanner_.patchHeight);
  return finish(settings.hitLimit, out);
}

int32_t qpf_SatSearch::detectPose(const qpf_SatDetectorSettings& settings, int32_t feature,
                                  const kim_ByteImage& image, const kts_IntRect& region,
                                  qde_DetInfoArr& out) {
  auto& pose = features.elementAs<qpf_PoseFeature>(feature);
  out.setSize(0);
  forEachScale(settings, image, region, [&](float contrastThreshold) {
    // Unlike in `detect`, the gdx that the scan gave to the hits is left alone here.
    pose.scan(scanner_, rollRange_.start, rollRange_.width, settings.overlapThr, contrastThreshold,
              scaleHits_, best_);
    out.append(scaleHits_);
  });
  if (settings.overlapThr < 1)
    out.suppressOverlapsSamePose(settings.overlapThr, scanner_.patchWidth, scanner_.patchHeight);
  return finish(settings.hitLimit, out);
}

int32_t qpf_SatSearch::finish(int32_t hitLimit, qde_DetInfoArr& out) {
  if (out.keepHits(hitLimit) == 0) {
    // The fallback must not pass for a detection, so its activity is made negative. If the best
    // window reached 30 but had fewer hits than the limit, it goes in with -1; one at -20 keeps
    // its value.
    if (best_.act >= 0) best_.act = -1;
    out.append(best_);
  }
  constexpr float activityScale = 0.01f;  // an activity of 100 is squashed to 0.46
  for (qde_DetInfo& info : out) {
    info.act = float(kbs_squash(activityScale * info.act));
    // The scanner counts from the corner of the clipped region. With a region starting at (100,
    // 40), a hit at (30, 20) ends up at (130, 60) in the picture.
    info.uls.x += float(origin_.x);
    info.uls.y += float(origin_.y);
  }
  return out.size();
}

/*
 * Runs a chain of features over the scales of a pyramid and collects the windows that pass.
 * Candidates are window indices with a parallel list of activities, and both lists are compacted
 * together after each feature. `detect` fills them by scanning and `verify` from given windows;
 * then both go through runChainFrom, report and finish. The scanner is shared state: its scale,
 * radii and region must fit the indices at each step. The best window of the last feature that ran
 * is kept as a possible guess.
 */
#include "bitfeature/scan/chain_scan.h"

#include <algorithm>

#include "bitfeature/model_lists.h"
#include "detector/det_info.h"

void qbf_ChainScan::configure(const qbf_ScanSettings& settings, qbf_PyramidScanner& scanner) {
  constexpr float unset = qbf_ScanSettings::unset;
  scanner.minScale = settings.minScale == unset ? settings.minDefScale : settings.minScale;
  scanner.maxScale = settings.maxScale == unset ? settings.maxDefScale : settings.maxScale;
  scanner.scaleStep = settings.scaleStep;
  scanner.borderWidth = settings.borderWidth;
  scanner.borderHeight = settings.borderHeight;
  scanner.preFilter = settings.preFilter;
  scanner.patchWidth = settings.windowWidth();
  scanner.patchHeight = settings.windowHeight();
  krt_require(scanner.patchWidth > 0 && scanner.patchHeight > 0);
}

qbf_ChainScan::qbf_ChainScan(const qbf_ScanSettings& settings, qbf_PyramidScanner& scanner,
                             Candidates& candidates, kts_Float3DVecArr& windows,
                             kbs_FloatArr& activities)
    : settings_(settings),
      scanner_(scanner),
      candidates_(candidates),
      windows_(windows),
      activities_(activities) {
  const kbs_Object& feature = settings.feature.as<kbs_Object>();
  const kbs_Object& bitParam = settings.bitParam.as<kbs_Object>();
  qbf_listParts(feature, features_);
  qbf_listParts(bitParam, bitParams_);
  // Either both are collections or neither is, because feature i is paired with bit parameter i.
  // Surplus bit parameters are not used.
  krt_require(!kbs_maybe<kbs_ObjectCollection>(&feature) ==
              !kbs_maybe<kbs_ObjectCollection>(&bitParam));
  krt_require(!features_.empty() && bitParams_.size() >= features_.size());
  windows.setSize(0);
  activities.setSize(0);
}

int32_t qbf_ChainScan::detect(const kim_ByteImage& image) {
  scanner_.init(image, *bitParams_[0]);
  do {
    // nextScale builds the bits with the radii that the chain used last, so those of the first
    // feature have to be put back before each scan. If they are unchanged, nothing is rebuilt.
    scanner_.setBitParam(*bitParams_[0]);
    // The window must be strictly smaller than the bit image. Later scales only shrink the
    // picture, so the first failure ends the scan.
    if (scanner_.bitWidth() <= scanner_.patchWidth || scanner_.bitHeight() <= scanner_.patchHeight)
      break;
    scanWithFirstFeature();
    if (settings_.preScanStride > 1) refineGridHits();
    runChainFrom(1);
    report(finishScale());
  } while (scanner_.nextScale());
  return finish();
}

int32_t qbf_ChainScan::verify(const kim_ByteImage& image, const kts_Float3DVecArr& given) {
  // Returns before finish, which would otherwise add a guess to the empty result.
  if (given.size() == 0) return 0;
  // The guess of a scan that saw no window has scale 0.
  std::vector<kts_Float3DVec> valid;
  std::copy_if(given.begin(), given.end(), std::back_inserter(valid),
               [](const kts_Float3DVec& window) { return window.z > 0; });
  if (valid.empty()) return finish();

  // The pyramid has to start at the smallest scale wanted, since setScale is fatal for a step
  // down.
  scanner_.minScale = valid.front().z;
  scanner_.init(image, *bitParams_[0]);
  for (auto next = valid.begin(); next != valid.end();) {
    // A scale above the scanner's limit is refused, and its window is skipped.
    if (!scanner_.setScale(next->z)) {
      ++next;
      continue;
    }
    clearCandidates();
    // Windows of equal scale share one pass. The exact comparison works because setScale has
    // stored this very value, so at least one window is taken and the loop advances.
    for (; next != valid.end() && next->z == scanner_.scale(); ++next) takeGiven(*next);
    runChainFrom(0);
    report(chainScore());
  }
  return finish();
}

void qbf_ChainScan::clearCandidates() {
  candidates_.indices.setSize(0);
  candidates_.activities.setSize(0);
  lastFeature_ = 0;
  best_ = {};
}

void qbf_ChainScan::addCandidate(const kts_Int2DVec& position, float activity) {
  candidates_.indices.append(scanner_.indexAt(position));
  candidates_.activities.append(activity);
}

void qbf_ChainScan::scanWithFirstFeature() {
  clearCandidates();
  const int32_t stride = std::max(settings_.preScanStride, 1);
  // On a coarse grid a cascade runs only its first stages; refineGridHits then applies the whole
  // feature around each hit.
  const int32_t stages = stride > 1 ? settings_.preScanLevel : qbf_BitCursor::allStages;
  scanner_.cursor().rateAll(*features_[0], scanner_.patchSize(), stride, stages,
                            [this](const kts_Int2DVec& position, float activity) {
                              if (activity > 0) addCandidate(position, activity);
                              // Rejected windows are offered too, or a scale without candidates
                              // would have no guess.
                              best_.offer(position, activity);
                            });
}

// A hit stays a candidate even when the whole feature rejects all windows next to it.
void qbf_ChainScan::refineGridHits() {
  // Makes the side odd: strides 2 and 3 both give 3, and 4 gives 5.
  const int32_t side = settings_.preScanStride | 1;
  for (int32_t i = 0; i < candidates_.indices.size(); ++i) {
    scanner_.setRegionAround(candidates_.indices[i], side, side);
    const qbf_BestWindow best = scanner_.cursor().bestWindow(*features_[0], scanner_.patchSize());
    // Neighbouring hits may end on the same window: with stride 2, hits at 4 and 6 both reach 5.
    // Such duplicates are not removed here.
    candidates_.indices[i] = scanner_.indexAt(best.position);
    candidates_.activities[i] = best.activity;
  }
  // setPosition, which the rest of the chain uses, is fatal unless the region is the whole image.
  scanner_.setRegion(scanner_.cursor().wholeImage());
}

// The index of a window outside the bit image would name one in another row.
void qbf_ChainScan::takeGiven(const kts_Float3DVec& window) {
  const kts_Int2DVec at = scanner_.nearestPosition({window.x, window.y});
  // The activity 0 is a placeholder. The chain starts at feature 0 here, and that one replaces
  // activities instead of averaging them.
  if (scanner_.cursor().wholeImage().inside(at.x, at.y)) addCandidate(at, 0);
}

void qbf_ChainScan::runChainFrom(size_t first) {
  for (size_t i = first; i < features_.size() && anyCandidate(); ++i) {
    lastFeature_ = i;
    // Other radii rebuild the bits at the same size, so the indices keep naming the same windows.
    scanner_.setBitParam(*bitParams_[i]);
    // Clearing also resets best_ to the lowest activity, so this scale cannot supply the guess.
    if (!scanner_.hasBits()) return clearCandidates();
    const auto rate = [this](const kts_Int2DVec& at) {
      // A window that the scanner cannot take counts as rejected.
      if (!scanner_.setPosition(at.x, at.y)) return -1.0f;
      return features_[lastFeature_]->activity(scanner_.columnWords());
    };
    confirm(rate, i > 0);
  }
}

void qbf_ChainScan::confirm(const std::function<float(const kts_Int2DVec&)>& rate, bool average) {
  auto& [indices, activities] = candidates_;
  // The guess must come from this feature alone, as activities of different features are not
  // compared.
  best_ = {};
  int32_t kept = 0;
  for (int32_t i = 0; i < indices.size(); ++i) {
    const kts_Int2DVec position = scanner_.positionAt(indices[i]);
    const float activity = rate(position);
    best_.offer(position, activity);
    // Written as a negation so that NaN is dropped as well.
    if (!(activity > 0)) continue;
    indices[kept] = indices[i];
    // Later features weigh more: 0.8 followed by 0.4 gives 0.6, and a further 0.2 gives 0.4.
    // `kept` never passes i, so no unread entry is overwritten.
    activities[kept++] = average ? (activities[i] + activity) * 0.5f : activity;
  }
  indices.resize(kept);
  activities.resize(kept);
}

// The farther down the chain a window got, the nearer to 0 it scores.
float qbf_ChainScan::chainScore() const {
  const float length = float(features_.size());
  // With 4 features and a best activity of -0.5, a loss at the first gives (0 - 0.5 + 1 - 4) / 4 =
  // -0.875, and at the third -0.375.
  return (float(lastFeature_) + best_.activity + 1.0f - length) / length;
}

void qbf_ChainScan::report(float guessScore) {
  if (!anyCandidate()) {
    // On a tie the earlier scale keeps the guess, and a score of -1 or less never replaces the
    // initial one.
    if (guessScore > guessScore_) {
      guessScore_ = guessScore;
      guess_ = scanner_.windowAt(best_.position);
    }
    return;
  }
  const float overlap = settings_.overlapThr;
  // Must come before the windows are appended, because it shortens and reorders both lists. A
  // threshold of 1 or more turns off this step and the one across scales.
  if (overlap < 1) scanner_.suppressOverlaps(overlap, candidates_.indices, candidates_.activities);
  for (const int32_t index : candidates_.indices)
    windows_.append(scanner_.windowAt(scanner_.positionAt(index)));
  activities_.append(candidates_.activities);
  // Covers the windows of all scales so far, not just the new ones.
  if (overlap < 1)
    qde_suppressOverlappingWindows(overlap, scanner_.patchWidth, scanner_.patchHeight, windows_,
                                   activities_);
}

int32_t qbf_ChainScan::finish() {
  if (windows_.size() == 0) {
    windows_.append(guess_);
    activities_.append(guessScore_);
  }
  return windows_.size();
}

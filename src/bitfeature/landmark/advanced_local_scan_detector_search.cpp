/*
 * Finds the scan nodes in an image and lets the reference graph follow them. The levels are set up
 * first, then the start graph is placed, a work image is cut out and the rectangle of each node is
 * scanned. `search_` carries expected and found positions and the scores between these steps,
 * `work_` the levels, the scanner and the candidates. One way of scanning keeps the best window
 * over all phases and levels; the other thins out a list of candidates level by level.
 */
#include "bitfeature/landmark/advanced_local_scan_detector.h"
#include "bitfeature/model_lists.h"
#include "detector/best_half.h"

float qbf_AdvancedLocalScanDetector::locate(const kim_ByteImage& image, const kgp_SpatialGraph& in,
                                            kgp_SpatialGraph& out) {
  if (nodes.size() > 0) prepareLevels();
  if (!search_->place(in, refGraph.as<kgp_SpatialGraph>(), nodes, reach(scaleExp))) {
    out = in;
    return 0;
  }
  if (nodes.size() > 0) findNodes(image);

  kgp_SpatialGraph& graph = search_->followFoundNodes();
  if (keepInputNodes) qde_appendMissingNodes(in, graph);
  if (pcaMap) correctShape(graph, graph);
  // `out` is written last because it may be the same graph as `in`, which is still read for the
  // missing nodes.
  out = graph;
  return qde_foundNodesConfidence(search_->scores);
}

// The bit parameters set the number of levels: with two of them and three feature collections, the
// third collection is not used. The pointers lead into the model, so they are collected anew for
// each search.
void qbf_AdvancedLocalScanDetector::prepareLevels() {
  std::vector<const qbf_BitParam*> bitParams;
  qbf_listParts(bitParam.as<kbs_Object>(), bitParams);
  const std::vector<const kbs_ObjectCollection*> collections = qbf_featureLevels(featureArr);
  krt_require(!bitParams.empty() && collections.size() >= bitParams.size());

  work_->levels.resize(bitParams.size());
  for (size_t i = 0; i < bitParams.size(); ++i) {
    Level& level = work_->levels[i];
    const kbs_ObjectCollection& features = *collections[i];
    krt_require(features.size() >= nodes.size());
    level.bitParam = bitParams[i];
    level.features.clear();
    for (int32_t node = 0; node < nodes.size(); ++node)
      level.features.push_back(&features.elementAs<qbf_Feature>(features.idAt(node)));
  }
}

void qbf_AdvancedLocalScanDetector::findNodes(const kim_ByteImage& image) {
  qbf_LocalScanner& scanner = work_->scanner;
  scanner.patchWidth = patchWidth;
  scanner.patchHeight = patchHeight;
  scanner.scaleExp = scaleExp;
  // Patch and scale must be set by now, since this call already reduces the image and builds the
  // bit image for level 0.
  scanner.setImage(search_->cutOut(image, warpScaleThreshold, interpolatedWarping),
                   *work_->levels[0].bitParam);

  search_->found = search_->expected;  // for the nodes that no window wins
  if (sequentialFilter)
    scanNodesSequential();
  else
    scanNodes();

  search_->markOutliers(outlierDistance);
  if (resetUndetectedPositions)
    search_->resetUndetected();
  else
    search_->keepBestHalf();
}

// False when the rectangle is too narrow for any position.
bool qbf_AdvancedLocalScanDetector::enterSearchRect(int32_t node) {
  work_->scanner.setRegion(searchRect(node, scaleExp));
  return work_->scanner.positionsPerRow() > 0;
}

void qbf_AdvancedLocalScanDetector::scanNodes() {
  qbf_LocalScanner& scanner = work_->scanner;
  do {
    for (const Level& level : work_->levels) {
      // This has to come before enterSearchRect: other radii build a new bit image and reset the
      // region.
      scanner.setBitParam(*level.bitParam);
      for (int32_t node = 0; node < nodes.size(); ++node) {
        if (!enterSearchRect(node)) continue;
        const qbf_BestWindow best =
            scanner.cursor().bestWindow(*level.features[size_t(node)], scanner.patchSize());
        // On a tie the window found first stays, and a NaN activity does not win.
        if (!(best.activity > search_->scores[node])) continue;
        search_->scores[node] = best.activity;
        // The centre is taken at once, as an index loses its meaning with the next region or
        // phase.
        search_->found[node] = scanner.centreOf(scanner.indexAt(best.position));
      }
    }
  } while (scanner.nextPhase());
}

void qbf_AdvancedLocalScanDetector::scanNodesSequential() {
  // Candidates are kept as indices from one level to the next. That works only within a single
  // phase, which is what scale 0 has, and because each level enters the same rectangle for a node.
  krt_require(scaleExp == 0);
  work_->scanInfos.resize(size_t(nodes.size()));
  for (int32_t level = 0; level < int32_t(work_->levels.size()); ++level) {
    work_->scanner.setBitParam(*work_->levels[size_t(level)].bitParam);
    for (int32_t node = 0; node < nodes.size(); ++node)
      if (enterSearchRect(node)) filterCandidates(level, node);
  }
}

void qbf_AdvancedLocalScanDetector::filterCandidates(int32_t level, int32_t node) {
  qbf_LocalScanner& scanner = work_->scanner;
  qbf_LocalScanInfo& info = work_->scanInfos[size_t(node)];
  const qbf_Feature& feature = *work_->levels[size_t(level)].features[size_t(node)];
  info.weightedBestPosition = weightedPosition;
  if (level == 0) {
    info.reset();
    scanner.cursor().rateAll(feature, scanner.patchSize(), 1, qbf_BitCursor::allStages,
                             [&](const kts_Int2DVec& position, float activity) {
                               info.addCandidate(scanner.indexAt(position), activity);
                             });
  } else {
    for (int32_t candidate = 0; candidate < info.idxArr.size(); ++candidate) {
      // No rejected index, which would be fatal here, can turn up: selectCandidates removed them
      // at the end of the level before.
      scanner.moveTo(info.idxArr[candidate]);
      info.rateCandidate(level, candidate, feature.activity(scanner.columnWords()));
    }
  }
  info.selectCandidates(level, scanner);
  search_->scores[node] = info.activity();
  search_->found[node] = info.position();
}

/*
 * Builds and edits the model of the detector: it merges detectors, drops marked nodes and prepares
 * the features for the search. Nodes, the three label lists and the features belong together by
 * position, so each step that adds or removes nodes has to treat them alike. A step that replaces
 * featureArr also clears featuresPrepared, or the search would go on with the old features.
 */
#include "patchfeature/landmark/local_detector.h"

#include <algorithm>

#include "detector/best_half.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/feature/compact_rect_feature.h"

KBS_CLASS(qpf_LocalDetector, qde_LocalDetector);

// A new array that shares the elements at these positions, as far as the collection has them.
static krt_TmplPtr<kbs_ObjectArr> selected(const kbs_ObjectCollection& all,
                                           const kbs_IntArr& positions) {
  const auto array = krt_new<kbs_ObjectArr>();
  // dropMarkedNodes passes ascending positions, so those skipped here are the last ones and the
  // other features still match their nodes.
  for (const int32_t position : positions)
    if (position < all.size()) array->appendEmpty().object = all.elementPtr(all.idAt(position));
  return array;
}

// A collection of collections holds the features of all nodes in each of its elements.
static krt_TmplPtr<kbs_ObjectArr> featuresOfNodes(const kbs_ObjectCollection& features,
                                                  const kbs_IntArr& nodes) {
  if (features.size() == 0 || !kbs_maybe<kbs_ObjectCollection>(features.element(features.idAt(0))))
    return selected(features, nodes);
  const auto array = krt_new<kbs_ObjectArr>();
  for (int32_t i = 0; i < features.size(); ++i)
    array->appendEmpty().object =
        selected(features.elementAs<kbs_ObjectCollection>(features.idAt(i)), nodes);
  return array;
}

kbs_Object& qpf_LocalDetector::copy(const kbs_Object& other) {
  const auto* detectors = kbs_maybe<kbs_ObjectCollection>(&other);
  if (!detectors) return kbs_ObjectImpl::copy(other);
  mergeAll(*detectors);
  return *this;
}

void qpf_LocalDetector::mergeAll(const kbs_ObjectCollection& detectors) {
  krt_require(detectors.size() > 0);
  // This goes through copy again, so the first element may itself be a collection; the others have
  // to be detectors.
  copy(detectors.elementAs<kbs_Object>(detectors.idAt(0)));
  std::vector<const qpf_LocalDetector*> others;
  for (int32_t i = 1; i < detectors.size(); ++i)
    others.push_back(&detectors.elementAs<qpf_LocalDetector>(detectors.idAt(i)));
  if (!others.empty()) merge(others);
  // A lone detector skips merge, and dropMarkedNodes leaves the flag alone when no node is marked,
  // so it is cleared here for both cases.
  work_->featuresPrepared = false;
  dropMarkedNodes();
}

void qpf_LocalDetector::merge(const qpf_LocalDetector& other) { merge(std::vector{&other}); }

void qpf_LocalDetector::merge(const std::vector<const qpf_LocalDetector*>& others) {
  // Nodes without features would shift the appended features to the wrong nodes.
  krt_require(featureArr || nodes.size() == 0);
  const auto features = krt_new<kbs_ObjectArr>();
  if (featureArr) features->assign(featureArr.as<kbs_ObjectCollection>(), kbs_SHARE);
  for (const qpf_LocalDetector* other : others) {
    krt_require(patchWidth == other->patchWidth && patchHeight == other->patchHeight &&
                scanWidth == other->scanWidth && scanHeight == other->scanHeight &&
                interpolatedWarping == other->interpolatedWarping &&
                warpScaleThreshold == other->warpScaleThreshold);
    if (const auto* added = other->featureArr.asOptional<kbs_ObjectCollection>())
      for (int32_t i = 0; i < added->size(); ++i)
        kbs_transfer(*added, added->idAt(i), kbs_CLONE, features->appendEmpty());
    // Short label lists are filled up first. With 5 nodes but 3 labels, the label of the first
    // added node would otherwise land at node 3.
    fitLabelsToNodes();
    nodes.append(other->nodes);
    labels1.append(other->labels1);
    labels2.append(other->labels2);
    labels3.append(other->labels3);
  }
  featureArr.object = features;
  work_->featuresPrepared = false;
  prepareFeatures();
}

void qpf_LocalDetector::fitLabelsToNodes() {
  for (kbs_StringList* labels : {&labels1, &labels2, &labels3}) labels->setSize(nodes.size());
}

void qpf_LocalDetector::dropMarkedNodes() {
  fitLabelsToNodes();
  const auto isMarked = [&](int32_t node) { return labels1[node] == "-"; };
  // The list is complete before any label moves, because isMarked reads labels1.
  kbs_IntArr kept;
  for (int32_t node = 0; node < nodes.size(); ++node)
    if (!isMarked(node)) kept.append(node);
  if (kept.size() == nodes.size()) return;

  for (kbs_StringList* labels : {&labels1, &labels2, &labels3}) {
    // kept ascends, so a swap never disturbs an entry that is still to be fetched: a, -, b, c with
    // kept 0, 2, 3 becomes a, b, c, - and is then cut to 3.
    for (int32_t i = 0; i < kept.size(); ++i) std::swap((*labels)[i], (*labels)[kept[i]]);
    labels->setSize(kept.size());
  }
  nodes = qde_selectPoints(nodes, kept);
  if (featureArr) featureArr.object = featuresOfNodes(featureArr.as<kbs_ObjectCollection>(), kept);
  work_->featuresPrepared = false;
}

void qpf_LocalDetector::prepareFeatures() {
  if (work_->featuresPrepared) return;
  work_->features.clear();
  if (featureArr) {
    if (compactFeatures) {
      krt_require(minContrast >= 1);
      const auto compact = krt_new<kbs_ObjectArr>(featureArr.as<kbs_Object>());
      qpf_compactElements(*compact);
      // The model itself changes here: a detector written after this streams the converted array.
      featureArr.object = compact;
    }
    work_->features.assign(featureArr.as<kbs_ObjectCollection>(), kbs_SHARE);
  }
  work_->featuresPrepared = true;
}

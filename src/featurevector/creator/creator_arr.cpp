/*
 * Joins the vectors of several creators into one, in the order of the array, then optionally
 * normalises the whole and applies the map. One scratch vector serves all members in turn.
 */
#include "featurevector/creator/creator_arr.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qfr_FeatureVectorCreatorArr, qfr_FeatureVectorCreator);

float qfr_FeatureVectorCreatorArr::create(const kim_Image& image, const kgp_SpatialGraph& graph,
                                          kts_FloatVec& out) {
  out.setExactSize(false);
  // Grows to the size of the previous result and back to empty, so the appends can reuse that
  // room.
  out.setSize(*sizeHint_);
  out.setSize(0);
  float confidenceSum = 0;
  for (int32_t i = 0; i < arr.size(); ++i) {
    kts_FloatVec& vec = *memberVec_;
    const float confidence = arr.elementAs<qfr_FeatureVectorCreator>(i).create(image, graph, vec);
    // Weights by length: 100 elements at 0.5 and 300 at 0.9 give 320 / 400 = 0.8.
    confidenceSum += float(vec.size()) * confidence;
    if (weightByConfidence) vec *= confidence;
    out.append(vec);
  }
  // Counted before the vector map, which may change the size.
  const int32_t count = *sizeHint_ = out.size();

  if (normalizeVector) out.normalize();
  qfr_applyVectorMap(vectorMap, out);
  return count > 0 ? confidenceSum / float(count) : 0;
}

void qfr_FeatureVectorCreatorArr::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("arr = ", arr);
  if (version >= 101) io("weight by confidence = ", weightByConfidence);
  io("normalize vector = ", normalizeVector);
  io("vector map =       ", vectorMap);
}

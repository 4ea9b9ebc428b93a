#include "cue/cue_image.h"

#include "cue/cue_arr.h"
#include "geometry/cluster2d.h"
#include "kernel/basic/float_arr.h"
#include "kernel/runtime/object_class.h"
#include "tensor/float2d_vec_arr.h"

KBS_ABSTRACT_CLASS(kvc_CueImage, kvc_Cue);

krt_TmplPtr<kvc_CueImage> kvc_CueImage::create(const kbs_ClassId& imageClass) {
  krt_require(imageClass.isKindOf(descriptor()));
  return krt_adopt(static_cast<kvc_CueImage*>(imageClass.createObject()));
}

bool kvc_CueImage::acceptsCue(const kbs_ClassId& cueClass) const {
  return cueClass.isKindOf(kvc_Cue::descriptor());
}

const kbs_ClassId& kvc_CueImage::collectionClass() const { return kvc_CueArr::descriptor(); }

kvc_CueCollection& kvc_CueImage::cues(const kge_Cluster2D& points, kvc_CueCollection& out) const {
  auto& arr = kbs_as<kvc_CueArr>(out);
  arr.elements.clear();
  arr.elements.setSize(points.size());
  for (int32_t i = 0; i < points.size(); ++i) {
    const kvc_Cue& cue = cueAt(points[i].x, points[i].y);
    if (i == 0) arr.createAll(cue.classId());
    arr.elements.elementAs<kvc_Cue>(i).copy(cue);
  }
  return out;
}

float kvc_CueImage::similarityAt(float x, float y, const kvc_Cue& cue) const {
  return cueAt(x, y).similarity(cue);
}

float kvc_CueImage::similarityTo(const kvc_Cue& cue, float x, float y) const {
  return cue.similarity(cueAt(x, y));
}

float kvc_CueImage::dispSimilarityAt(float x, float y, const kvc_Cue& cue,
                                     kts_Float2DVec& disp) const {
  return cueAt(x, y).dispSimilarity(cue, disp);
}

float kvc_CueImage::dispSimilarityTo(const kvc_Cue& cue, float x, float y,
                                     kts_Float2DVec& disp) const {
  return cue.dispSimilarity(cueAt(x, y), disp);
}

template <class Similarity>
static void forEachPoint(const kge_Cluster2D& points, const kvc_CueCollection& cues,
                         kbs_FloatArr& sims, const Similarity& similarity) {
  krt_require(cues.size() >= points.size());
  sims.setSize(points.size());
  for (int32_t i = 0; i < points.size(); ++i)
    sims[i] = similarity(i, points[i].x, points[i].y, cues.element(i));
}

kbs_FloatArr& kvc_CueImage::similaritiesAt(const kge_Cluster2D& points,
                                           const kvc_CueCollection& cues,
                                           kbs_FloatArr& sims) const {
  forEachPoint(points, cues, sims, [&](int32_t, float x, float y, const kvc_Cue& cue) {
    return similarityAt(x, y, cue);
  });
  return sims;
}

kbs_FloatArr& kvc_CueImage::similaritiesTo(const kvc_CueCollection& cues,
                                           const kge_Cluster2D& points, kbs_FloatArr& sims) const {
  forEachPoint(points, cues, sims, [&](int32_t, float x, float y, const kvc_Cue& cue) {
    return similarityTo(cue, x, y);
  });
  return sims;
}

kts_Float2DVecArr& kvc_CueImage::dispSimilaritiesAt(const kge_Cluster2D& points,
                                                    const kvc_CueCollection& cues,
                                                    kbs_FloatArr& sims,
                                                    kts_Float2DVecArr& disp) const {
  disp.setSize(points.size());
  disp.fill({});
  forEachPoint(points, cues, sims, [&](int32_t i, float x, float y, const kvc_Cue& cue) {
    return dispSimilarityAt(x, y, cue, disp[i]);
  });
  return disp;
}

kts_Float2DVecArr& kvc_CueImage::dispSimilaritiesTo(const kvc_CueCollection& cues,
                                                    const kge_Cluster2D& points, kbs_FloatArr& sims,
                                                    kts_Float2DVecArr& disp) const {
  disp.setSize(points.size());
  disp.fill({});
  forEachPoint(points, cues, sims, [&](int32_t i, float x, float y, const kvc_Cue& cue) {
    return dispSimilarityTo(cue, x, y, disp[i]);
  });
  return disp;
}

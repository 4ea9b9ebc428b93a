// A picture whose elements are cues, such as the jet of a face at each point. A kind of cue image
// supplies its size and the cue at a point; it may override the rest with faster ways.
#pragma once

#include "cue/cue.h"

class kge_Cluster2D;
class kts_Float2DVecArr;
class kvc_CueCollection;

class kvc_CueImage : public kbs_ObjectImpl<kvc_CueImage, kvc_Cue> {
 public:
  virtual int32_t width() const = 0;
  virtual int32_t height() const = 0;
  // In pixels of the picture that the image was made from. The next call may overwrite the cue.
  virtual const kvc_Cue& cueAt(float x, float y) const = 0;

  virtual bool acceptsCue(const kbs_ClassId& cueClass) const;
  virtual const kbs_ClassId& collectionClass() const;  // of what `cues` fills
  virtual bool subPixelPrecision() const { return false; }

  // Copies of the cues at the points, all of the class of the first one.
  virtual kvc_CueCollection& cues(const kge_Cluster2D& points, kvc_CueCollection& out) const;

  // A similarity need not be symmetric. The "At" forms call cueAt(x, y).similarity(cue), the "To"
  // forms cue.similarity(cueAt(x, y)).
  virtual float similarityAt(float x, float y, const kvc_Cue& cue) const;
  virtual float similarityTo(const kvc_Cue& cue, float x, float y) const;
  virtual float dispSimilarityAt(float x, float y, const kvc_Cue& cue, kts_Float2DVec& disp) const;
  virtual float dispSimilarityTo(const kvc_Cue& cue, float x, float y, kts_Float2DVec& disp) const;

  // Point by point. There must be at least as many cues as points.
  virtual kbs_FloatArr& similaritiesAt(const kge_Cluster2D& points, const kvc_CueCollection& cues,
                                       kbs_FloatArr& sims) const;
  virtual kbs_FloatArr& similaritiesTo(const kvc_CueCollection& cues, const kge_Cluster2D& points,
                                       kbs_FloatArr& sims) const;
  virtual kts_Float2DVecArr& dispSimilaritiesAt(const kge_Cluster2D& points,
                                                const kvc_CueCollection& cues, kbs_FloatArr& sims,
                                                kts_Float2DVecArr& disp) const;
  virtual kts_Float2DVecArr& dispSimilaritiesTo(const kvc_CueCollection& cues,
                                                const kge_Cluster2D& points, kbs_FloatArr& sims,
                                                kts_Float2DVecArr& disp) const;

  // A new image of the class; fatal when it is no kind of cue image.
  static krt_TmplPtr<kvc_CueImage> create(const kbs_ClassId& imageClass);
};

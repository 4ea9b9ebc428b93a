// A Gabor jet: the responses of all kernels of a bank at one point of a picture. It describes the
// texture there well enough to find the same point in another picture.
//
// Moving the point by (dx, dy) pixels, y downwards, adds kx dx - ky dy to a coefficient's phase and
// hardly changes its magnitude.
#pragma once

#include "cue/cue.h"
#include "gabor/gabor_param.h"
#include "kernel/basic/number_arrs.h"

// The coefficients are kbs_AbsPhase, or floats for jets without phases.
template <class Self, class Coeffs>
class kgc_Jet : public kbs_ObjectImpl<Self, kvc_Cue> {
 public:
  using Coeff = typename Coeffs::Element;

  kgc_GaborParam bank;
  Coeffs coeffArr;  // one for each kernel; in a jet array's element, a view of its row

  int32_t size() const { return coeffArr.size(); }
  void setSize(int32_t count) { coeffArr.setSize(count); }  // the caller fills it

  void normalize();  // scales the magnitudes to unit length, unless all are 0

 protected:
  void jetFields(kbs_FieldIo& io);
};

class kgc_APhCue : public kgc_Jet<kgc_APhCue, kbs_AbsPhaseArr> {
 public:
  // The dot product of the magnitudes with those of a jet with or without phases. In all
  // comparisons the other jet must have at least as many coefficients.
  float similarity(const kvc_Cue& other) const override;
  float absProduct(const kgc_APhCue& other) const;
  float absSimilarityRange(const kgc_APhCue& other, int32_t first, int32_t count) const;

  // With phases; see jet_similarity.h. This jet is a, the other one b.
  float dispSimilarity(const kvc_Cue& other, kts_Float2DVec& disp) const override;
  float dispSimilarityRange(const kgc_APhCue& other, int32_t first, int32_t count,
                            kts_Float2DVec& disp) const;

  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;
  void fields(kbs_FieldIo& io) { jetFields(io); }
};

class kgc_AbsCue : public kgc_Jet<kgc_AbsCue, kbs_FloatArr> {
 public:
  float similarity(const kvc_Cue& other) const override;
  float absProduct(const kgc_APhCue& other) const;

  kbs_Object& copy(const kbs_Object& other) override;  // from a jet of either kind
  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;
  void fields(kbs_FieldIo& io) { jetFields(io); }
};

extern template class kgc_Jet<kgc_APhCue, kbs_AbsPhaseArr>;
extern template class kgc_Jet<kgc_AbsCue, kbs_FloatArr>;

/*
 * Chooses a transform class by the class of jet and the kind of transform, and gives it the bank.
 * The tests go from the special to the general, and what none of them catches ends at
 * kgc_APhSpcTrf.
 */
#include "gabor/new_trafo.h"

#include "gabor/dense_jet_transform.h"
#include "gabor/jet.h"
#include "gabor/on_demand_jet_image.h"
#include "gabor/pyramid_jet_transform.h"

template <class Trafo>
static krt_TmplPtr<Trafo> viaSpectrum(const kgc_GaborParam& bank) {
  const krt_TmplPtr<Trafo> trafo = krt_new<Trafo>();
  trafo->setBank(bank);
  return trafo;
}

krt_TmplPtr<kvc_Trafo> kgc_newTrafo(const kbs_ClassId& jetClass, const kgc_GaborParam& bank,
                                    kvc_TrafoKind kind) {
  const bool withoutPhases = jetClass.isKindOf(kgc_AbsCue::descriptor());
  krt_require(withoutPhases || jetClass.isKindOf(kgc_APhCue::descriptor()));
  if (withoutPhases && (kind == kvc_PYRAMID_TRAFO || kind == kvc_SUB_PIXEL_TRAFO)) {
    const auto trafo = viaSpectrum<kgc_AbsPyrTrf>(bank);
    trafo->subPixelPrecision = kind == kvc_SUB_PIXEL_TRAFO;
    return trafo;
  }
  if (withoutPhases && kind == kvc_DENSE_TRAFO) return viaSpectrum<kgc_AbsHomTrf>(bank);
  if (kind == kvc_PYRAMID_TRAFO) return viaSpectrum<kgc_APhPyrTrf>(bank);
  if (kind == kvc_DENSE_TRAFO) return viaSpectrum<kgc_APhHomTrf>(bank);
  // Also reached for jets without phases when the kind is none of those above. The image then
  // still computes phases, and its `cues` drops them when the array has no room for them.
  const auto trafo = krt_new<kgc_APhSpcTrf>();
  trafo->bank = bank;
  return trafo;
}

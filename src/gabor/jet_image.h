// What all images of jets share: which jets they give, and which arrays hold them.
#pragma once

#include "cue/cue_image.h"
#include "gabor/jet_array.h"
#include "geometry/cluster2d.h"

template <class Self, class Jets>
class kgc_JetImage : public kbs_ObjectImpl<Self, kvc_CueImage> {
 public:
  using Jet = typename Jets::Jet;

  bool acceptsCue(const kbs_ClassId& cueClass) const override {
    return cueClass.isKindOf(Jet::descriptor());
  }
  const kbs_ClassId& collectionClass() const override { return Jets::descriptor(); }

 protected:
  void fillJets(const kge_Cluster2D& points, const kgc_GaborParam& bank, Jets& jets) const {
    jets.setSize(points.size(), bank);
    for (int32_t i = 0; i < points.size(); ++i)
      jets.setCue(i, static_cast<const Jet&>(this->cueAt(points[i].x, points[i].y)));
  }
};

// An image that keeps a jet for each of its pixels. Positions outside it wrap around.
#pragma once

#include "gabor/jet_image.h"

template <class Self, class Jets>
class kgc_DenseJetImage : public kgc_JetImage<Self, Jets> {
 public:
  void init(int32_t width, int32_t height, const kgc_GaborParam& bank);  // the caller fills it

  int32_t width() const override { return width_; }
  int32_t height() const override { return height_; }
  Jets& jets() { return jets_; }  // row by row
  const Jets& jets() const { return jets_; }

 protected:
  const typename Jets::Jet& storedJet(int32_t x, int32_t y) const;

  int32_t width_ = 0;
  int32_t height_ = 0;
  Jets jets_;
};

class kgc_APhHomCueImg : public kgc_DenseJetImage<kgc_APhHomCueImg, kgc_APhHomCueArr> {
 public:
  // The nearest jet, with its phases shifted to the exact point. The next call overwrites it.
  const kgc_APhCue& cueAt(float x, float y) const override;
  kvc_CueCollection& cues(const kge_Cluster2D& points, kvc_CueCollection& out) const override;
  void fields(kbs_FieldIo& io);

 private:
  mutable kgc_APhCue workCue_;
};

class kgc_AbsHomCueImg : public kgc_DenseJetImage<kgc_AbsHomCueImg, kgc_AbsHomCueArr> {
 public:
  const kgc_AbsCue& cueAt(float x, float y) const override;  // the nearest jet
  const kgc_AbsCue& cueAt(const kts_Float2DVec& p) const { return cueAt(p.x, p.y); }
  bool subPixelPrecision() const override { return true; }
  kvc_CueCollection& cues(const kge_Cluster2D& points, kvc_CueCollection& out) const override;
  void fields(kbs_FieldIo& io);
};

extern template class kgc_DenseJetImage<kgc_APhHomCueImg, kgc_APhHomCueArr>;
extern template class kgc_DenseJetImage<kgc_AbsHomCueImg, kgc_AbsHomCueArr>;

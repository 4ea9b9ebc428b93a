// An image that keeps the response of each kernel on the coarsest grid that suffices, and
// interpolates a jet from them on demand. Its kernels go from fine to coarse. Positions outside it
// wrap around.
#pragma once

#include "gabor/jet_image.h"
#include "image/abs_phase_image.h"
#include "image/float_image.h"

template <class Self, class Jets, class Response>
class kgc_PyramidJetImage : public kgc_JetImage<Self, Jets> {
 public:
  int32_t width() const override { return width_; }
  int32_t height() const override { return height_; }

  // Makes room for the responses; the sides must be powers of two. `finish` must follow once they
  // are there, and is fatal if they don't fit the image.
  void init(int32_t width, int32_t height, const kgc_GaborParam& bank);
  Response& response(int32_t i) { return responses_[i]; }
  void finish();

 protected:
  void sizeFields(kbs_FieldIo& io);
  void responseFields(kbs_FieldIo& io);

  int32_t width_ = 0;
  int32_t height_ = 0;
  krt_TmplArr<Response> responses_;  // one for each kernel
  mutable typename Jets::Jet cue_;   // what `cueAt` returns; also holds the bank
};

class kgc_APhPyrCueImg
    : public kgc_PyramidJetImage<kgc_APhPyrCueImg, kgc_APhHomCueArr, kim_AbsPhaseImage> {
 public:
  // The carrier of each kernel's response: the expected change of phase, in radians per pixel.
  void setKOffsets(const kts_Float2DVecArr& kOffsets) { kOffsetArr_ = kOffsets; }
  void finish();

  // At the nearest pixel. The next call overwrites the jet.
  const kgc_APhCue& cueAt(float x, float y) const override;
  kvc_CueCollection& cues(const kge_Cluster2D& points, kvc_CueCollection& out) const override;
  void fields(kbs_FieldIo& io);

 private:
  kts_Float2DVecArr kOffsetArr_;
  struct PhaseStep {
    uint16_t x;
    uint16_t y;
  };
  krt_TmplArr<PhaseStep> phaseSteps_;  // kOffsetArr_ in 16-bit phase units
};

class kgc_AbsPyrCueImg
    : public kgc_PyramidJetImage<kgc_AbsPyrCueImg, kgc_AbsHomCueArr, kim_FloatImage> {
 public:
  // Off: at the nearest pixel. On: to 1/256 of a pixel.
  bool subPixelPrecision() const override { return subPixelPrecision_; }
  void setSubPixelPrecision(bool on) { subPixelPrecision_ = on; }

  const kgc_AbsCue& cueAt(float x, float y) const override;
  const kgc_AbsCue& cueAt(const kts_Float2DVec& p) const { return cueAt(p.x, p.y); }
  kvc_CueCollection& cues(const kge_Cluster2D& points, kvc_CueCollection& out) const override;
  void fields(kbs_FieldIo& io);

 private:
  bool subPixelPrecision_ = false;
};

extern template class kgc_PyramidJetImage<kgc_APhPyrCueImg, kgc_APhHomCueArr, kim_AbsPhaseImage>;
extern template class kgc_PyramidJetImage<kgc_AbsPyrCueImg, kgc_AbsHomCueArr, kim_FloatImage>;

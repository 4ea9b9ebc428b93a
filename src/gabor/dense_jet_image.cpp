/*
 * Holds the jets of an image in one table, row by row, and answers a query for a point from the
 * nearest pixel. init() sets the sizes, and the caller then fills the table through jets() before
 * cueAt() is of use. The image with phases corrects a copy for the offset from the pixel, while
 * the one with magnitudes returns the stored jet itself.
 */
#include "gabor/dense_jet_image.h"

#include "gabor/jet_position.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhHomCueImg, kvc_CueImage);
KBS_CLASS(kgc_AbsHomCueImg, kvc_CueImage);

template <class Self, class Jets>
void kgc_DenseJetImage<Self, Jets>::init(int32_t width, int32_t height,
                                         const kgc_GaborParam& bank) {
  // Multiplied in 64 bits, since 65536 * 65536 would overflow 32 bits before the check.
  const int64_t count = int64_t(width) * height;
  krt_require(width >= 0 && height >= 0 && count <= INT32_MAX);
  jets_.setSize(int32_t(count), bank);
  width_ = width;
  height_ = height;
}

template <class Self, class Jets>
const typename Jets::Jet& kgc_DenseJetImage<Self, Jets>::storedJet(int32_t x, int32_t y) const {
  krt_require(width_ > 0 && height_ > 0);
  // In an image 10 wide and 5 high, (12, -1) wraps to column 2 of row 4, which is element 42.
  const int64_t i = int64_t(kgc_wrapped(y, height_)) * width_ + kgc_wrapped(x, width_);
  // The table can be resized through jets() independently of width_ and height_.
  krt_require(i < jets_.size());
  return jets_.element(int32_t(i));
}

const kgc_APhCue& kgc_APhHomCueImg::cueAt(float x, float y) const {
  const kgc_NearestPixel nearest(x, y);
  const kgc_APhCue& stored = storedJet(nearest.x, nearest.y);
  if (nearest.dx == 0 && nearest.dy == 0) return stored;
  // Works on a copy, so the stored phases stay those of the pixel centre.
  workCue_ = stored;
  nearest.movePhases(workCue_.coeffArr.data(), workCue_.bank.kArr.data(), workCue_.size());
  return workCue_;
}

// Fatal for this class; single jets come from cueAt().
kvc_CueCollection& kgc_APhHomCueImg::cues(const kge_Cluster2D&, kvc_CueCollection&) const {
  krt_fatal();
}

void kgc_APhHomCueImg::fields(kbs_FieldIo& io) {
  io.version(100);
  io("width =   ", width_);
  io("height =  ", height_);
  io("cue arr = ", jets_);
}

const kgc_AbsCue& kgc_AbsHomCueImg::cueAt(float x, float y) const {
  const kgc_NearestPixel nearest(x, y);
  return storedJet(nearest.x, nearest.y);
}

kvc_CueCollection& kgc_AbsHomCueImg::cues(const kge_Cluster2D& points,
                                          kvc_CueCollection& out) const {
  fillJets(points, jets_.bank(), kbs_as<kgc_AbsHomCueArr>(out));
  return out;
}

void kgc_AbsHomCueImg::fields(kbs_FieldIo& io) {
  io.version(100);
  io("width =       ", width_);
  io("height =      ", height_);
  io("cue arr = ", jets_);
}

// The member templates are defined in this file, so another image class needs its own
// instantiation here.
template class kgc_DenseJetImage<kgc_APhHomCueImg, kgc_APhHomCueArr>;
template class kgc_DenseJetImage<kgc_AbsHomCueImg, kgc_AbsHomCueArr>;

/*
 * Computes jets at the points asked for instead of filtering the whole picture beforehand. The
 * transform passes a picture and its bank to setImage, which builds a pyramid and prepares the
 * kernels; cueAt, cueRange and cues then read that pyramid. After `clear` the pyramid is gone, so
 * setImage has to run again before the next jet.
 */
#include "gabor/on_demand_jet_image.h"

#include "gabor/compact_jet_array.h"
#include "image/pyramidal_image.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhSpcCueImg, kvc_CueImage);
KBS_CLASS(kgc_APhSpcTrf, kvc_Trafo);

void kgc_APhSpcCueImg::setImage(const kim_Image& image, const kgc_GaborParam& bank) {
  constexpr int32_t levels = 4;
  // A pyramid that is already there is used again for the next picture.
  if (!kbs_maybe<kim_PyramidalImage>(pyramidRef_.object.get()))
    pyramidRef_.create(kim_PyramidalImage::descriptor());
  auto& pyramid = pyramidRef_.as<kim_PyramidalImage>();
  pyramid.setLevelCount(levels);
  pyramid.assign(image);
  // The type is checked before the other levels are derived from level 0.
  krt_require(pyramid.level0().type() == kim_BYTE_IMAGE);
  pyramid.completeLevels();
  width_ = pyramid.width();
  height_ = pyramid.height();
  // The last argument is the index of the last level, not their number: 3 for 4 levels.
  trafo_.init(bank, width_, pyramid.levelCount() - 1);
}

const kim_PyramidalImage& kgc_APhSpcCueImg::pyramid() const {
  return pyramidRef_.as<kim_PyramidalImage>();
}

const kgc_APhCue& kgc_APhSpcCueImg::cueAt(float x, float y) const {
  return trafo_.jet(x, y, pyramid());
}

const kgc_APhCue& kgc_APhSpcCueImg::cueRange(float x, float y, int32_t first, int32_t count) const {
  return trafo_.jetRange(x, y, pyramid(), first, count);
}

kvc_CueCollection& kgc_APhSpcCueImg::cues(const kge_Cluster2D& points,
                                          kvc_CueCollection& out) const {
  if (auto* jets = kbs_maybe<kgc_APhHomCueArr>(&out)) {
    fillJets(points, bank(), *jets);
    return out;
  }
  // The other kinds of array convert from one with phases in their `copy`.
  krt_require(out.isKindOf(kgc_APhCompactCueArr::descriptor()) ||
              out.isKindOf(kgc_AbsHomCueArr::descriptor()));
  kgc_APhHomCueArr jets;
  fillJets(points, bank(), jets);
  out.copy(jets);
  return out;
}

void kgc_APhSpcCueImg::clear() {
  pyramidRef_.clear();
  width_ = height_ = 0;
}

// Neither picture nor bank is stored, so an image that was read needs setImage before it can give
// jets.
void kgc_APhSpcCueImg::fields(kbs_FieldIo& io) { io.version(100); }

bool kgc_APhSpcTrf::matches(const kvc_Trafo& other) const {
  const kgc_APhSpcTrf* trafo = kbs_maybe<kgc_APhSpcTrf>(&other);
  // The bank is all that such a transform holds, so equal banks give equal jets.
  return trafo && bank == trafo->bank;
}

bool kgc_APhSpcTrf::operator==(const kbs_Object& other) const {
  const kgc_APhSpcTrf* trafo = kbs_maybe<kgc_APhSpcTrf>(&other);
  return trafo && matches(*trafo);
}

const kbs_ClassId& kgc_APhSpcTrf::cueImageClass() const { return kgc_APhSpcCueImg::descriptor(); }

void kgc_APhSpcTrf::transform(const kim_Image& image, kvc_CueImage& out) {
  kbs_as<kgc_APhSpcCueImg>(out).setImage(image, bank);
}

void kgc_APhSpcTrf::fields(kbs_FieldIo& io) {
  io.version(100);
  io("gabor param = ", bank);
}

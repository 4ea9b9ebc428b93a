// An image of jets that computes each one when it is asked for: the way to jets at landmarks.
#pragma once

#include "cue/trafo.h"
#include "gabor/jet_image.h"
#include "gabor/spatial_transform.h"
#include "kernel/basic/object_ref.h"

class kgc_APhSpcCueImg : public kgc_JetImage<kgc_APhSpcCueImg, kgc_APhHomCueArr> {
 public:
  kgc_APhSpcCueImg() = default;
  // Copying and assignment take over neither the picture nor the kernels.
  kgc_APhSpcCueImg(const kgc_APhSpcCueImg&) : kgc_APhSpcCueImg() {}
  kgc_APhSpcCueImg& operator=(const kgc_APhSpcCueImg&) { return *this; }

  // Call this first, with a grey picture. Cheap for further pictures of the same width and bank.
  void setImage(const kim_Image& image, const kgc_GaborParam& bank);
  const kgc_GaborParam& bank() const { return trafo_.bank(); }

  int32_t width() const override { return width_; }
  int32_t height() const override { return height_; }

  // A jet of length 1; beyond the borders the picture repeats. The next call overwrites it.
  const kgc_APhCue& cueAt(float x, float y) const override;
  const kgc_APhCue& cueAt(const kts_Float2DVec& p) const { return cueAt(p.x, p.y); }
  // Computes only a range of kernels and leaves the others 0. The jet is not normalised.
  virtual const kgc_APhCue& cueRange(float x, float y, int32_t first, int32_t count) const;
  const kgc_APhCue& cueRange(const kts_Float2DVec& p, int32_t first, int32_t count) const {
    return cueRange(p.x, p.y, first, count);
  }

  // Into a jet array of any kind: with phases, without, or packed.
  kvc_CueCollection& cues(const kge_Cluster2D& points, kvc_CueCollection& out) const override;

  void clear() override;  // the kernels stay
  void fields(kbs_FieldIo& io);

 private:
  const kim_PyramidalImage& pyramid() const;

  int32_t width_ = 0;
  int32_t height_ = 0;
  kbs_ObjectRef pyramidRef_;
  mutable kgc_SpcTrafo trafo_;  // also holds the jet that `cueAt` returns
};

class kgc_APhSpcTrf : public kbs_ObjectImpl<kgc_APhSpcTrf, kvc_Trafo> {
 public:
  kgc_GaborParam bank;

  bool matches(const kvc_Trafo& other) const override;
  const kbs_ClassId& cueImageClass() const override;
  void transform(const kim_Image& image, kvc_CueImage& out) override;

  bool operator==(const kbs_Object& other) const override;
  void fields(kbs_FieldIo& io);
};

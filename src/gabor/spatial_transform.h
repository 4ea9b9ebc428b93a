// Gabor jets at single points of a picture, straight from the pixels around them.
#pragma once

#include "gabor/jet.h"
#include "gabor/spatial_kernel.h"

class kim_PyramidalImage;

class kgc_SpcTrafo : public kbs_ObjectImpl<kgc_SpcTrafo, kbs_Object> {
 public:
  // For pictures of the given width. Kernels that stay the same are kept.
  void init(const kgc_GaborParam& bank, int32_t width, int32_t maxLevel);
  const kgc_GaborParam& bank() const { return cue_.bank; }

  // All three take a pyramid of grey images and wrap around at its borders. The jet they return is
  // overwritten by the next call.
  const kgc_APhCue& jet(float x, float y, const kim_PyramidalImage& image);  // of length 1
  // These compute only a range of kernels and leave the others 0. The jet is not normalised.
  const kgc_APhCue& jetRange(float x, float y, const kim_PyramidalImage& image, int32_t first,
                             int32_t count);
  const kgc_APhCue& compute(int32_t x, int32_t y, const kim_PyramidalImage& image, int32_t first,
                            int32_t count);

  bool operator==(const kbs_Object& other) const override;  // compares only the picture width
  void clear() override;

  // There is no stream form: `write` and `read` are fatal after the class header.
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 private:
  int32_t size_ = 0;
  krt_TmplArr<kgc_SpcKernel> kernelArr_;
  kgc_APhCue cue_;
  krt_TmplArr<int16_t> section_;  // the pixels under a kernel
};

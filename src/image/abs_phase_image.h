// Images of complex numbers as magnitude and phase. They multiply, but don't add.
#pragma once

#include "image/typed_image.h"

class kim_AbsPhaseImage : public kim_TypedImage<kim_AbsPhaseImage, kbs_AbsPhase> {
 public:
  kim_AbsPhaseImage() = default;
  kim_AbsPhaseImage(int32_t width, int32_t height, bool exactSize = false)
      : kim_TypedImage(width, height, exactSize) {}
  explicit kim_AbsPhaseImage(const kim_Image& image) { assign(image); }
  kim_AbsPhaseImage(const kim_AbsPhaseImage&) = default;
  kim_AbsPhaseImage& operator=(const kim_AbsPhaseImage&) = default;
};

extern template class kim_TypedImage<kim_AbsPhaseImage, kbs_AbsPhase>;

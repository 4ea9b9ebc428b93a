// Images of complex numbers as magnitude and phase. They multiply, but don't add.
#pragma once

#include "image/typed_image.h"

class kim_AbsPhaseImage : public kim_TypedImage<kim_AbsPhaseImage, kbs_AbsPhase> {
 public:
  using kim_TypedImage::kim_TypedImage;  // (width, height, exactSize)
  kim_AbsPhaseImage() = default;
  explicit kim_AbsPhaseImage(const kim_Image& image) { assign(image); }
};

extern template class kim_TypedImage<kim_AbsPhaseImage, kbs_AbsPhase>;

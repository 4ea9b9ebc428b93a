// A round window for square patches. The Fourier transform treats a patch as periodic. Fading the
// patch into its mean outside a circle keeps its edges from leaking into the spectrum.
#pragma once

#include "image/float_image.h"

// The weight of the pixel (dx, dy) from the middle of a patch: a Fermi function of its distance
// that is near 1 in the middle, and 0.5 at three quarters of the way to the edge.
float kim_softCircleWeight(int32_t dx, int32_t dy, int32_t patchSide);

// Keep one as work state: its weights serve the next patch of that size too.
class kim_SoftCircle {
 public:
  // The patch must be square. Each weighted pixel is rounded to float before the mean is added.
  void fadeIntoMean(kim_FloatImage& patch);

 private:
  void makeWeights(int32_t side);

  kim_FloatImage weights_;
};

#include "stagedfeature/grey/roll_refiner.h"

#include <cfloat>

#include "detector/angles.h"
#include "image/preprocess/warp.h"
#include "tensor/float2d_alt.h"

// From the image to the face's window, turned about its centre.
static kts_Float2DAlt mapToTurnedWindow(const qde_DetInfo& face, const qsf_PatchSize& size,
                                        float degrees) {
  const kts_Float2DAlt window({face.uls.x, face.uls.y}, kts_Float2DMat::diagonal(face.uls.z));
  const kts_Float2DVec centre = window.map({0.5f * float(size.width), 0.5f * float(size.height)});
  kts_Float2DAlt turn;
  turn.initRotation(qde_radians(degrees), centre);
  return kts_Float2DAlt(turn.map(window.vec), turn.mat * window.mat).invert();
}

float qlf_RollRefiner::refinedRoll(const kim_ByteImage& image, const qde_DetInfo& face,
                                   const qlf_Feature& channel, const qsf_PatchSize& size) {
  const qsf_Footprint footprint = channel.footprint();
  if (footprint.width > size.width || footprint.height > size.height) return face.roll;

  constexpr float samplingDistance = 2;
  const float stepDegrees = 0.4f * channel.specs().rollDev;
  float bestRoll = face.roll;
  double bestScore = -FLT_MAX;
  for (int32_t steps = -2; steps <= 2; ++steps) {
    const float degrees = float(steps) * stepDegrees;
    kim_warpBilinear(pixels_, image, mapToTurnedWindow(face, size, degrees), size.width,
                     size.height, warpWork_, samplingDistance);
    qlf_Patch patch;
    patch.bindImage(pixels_, linear_, squared_);
    qlf_Opinion verdict;
    channel.evaluate(patch, verdict);
    if (verdict.score() > bestScore) {
      bestScore = verdict.score();
      bestRoll = face.roll + degrees;
    }
  }
  return bestRoll;
}

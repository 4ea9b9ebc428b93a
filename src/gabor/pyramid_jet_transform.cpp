/*
 * Computes pyramid jet images by way of the spectrum, with one response image for each kernel of
 * the bank. Both transforms prepare the kernels for the picture's width, initialise the target,
 * fill spectrum_ once and derive the responses from it, then finish the target. The variant with
 * phases also turns each response back by its kernel's offset and stores the offsets.
 */
#include "gabor/pyramid_jet_transform.h"

#include "gabor/phase_math.h"
#include "gabor/pyramid_jet_image.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhPyrTrf, kvc_Trafo);
KBS_CLASS(kgc_AbsPyrTrf, kvc_Trafo);

// Undoes the demodulation of a response (frequency_kernel.cpp) by adding the phases of the wave k.
static void addWave(const kts_Float2DVec& k, int32_t imageSide, kim_AbsPhaseImage& response) {
  if (k.x == 0 && k.y == 0) return;
  const int32_t side = response.width();
  // A picture of side 128 with responses of side 32 gives 4, so one step to the right adds 4 k.x.
  const float pixels = float(imageSide / side);  // between two responses
  const uint16_t column = kgc_phaseFromRadians(k.x * pixels);
  for (int32_t y = 0; y < side; ++y) {
    // Rows run downwards and k.y upwards, so the factor falls from side to 1. The sum may pass 16
    // bits; the cast below drops whole turns only.
    uint32_t phase = kgc_phaseFromRadians(float(side - y) * (pixels * k.y));
    kbs_AbsPhase* row = response.row(y);
    for (int32_t x = 0; x < side; ++x, phase += column) row[x].phase.value += uint16_t(phase);
  }
}

const kbs_ClassId& kgc_APhPyrTrf::cueImageClass() const { return kgc_APhPyrCueImg::descriptor(); }

void kgc_APhPyrTrf::transform(const kim_Image& image, kvc_CueImage& out) {
  auto& target = kbs_as<kgc_APhPyrCueImg>(out);
  const int32_t side = image.width();
  prepare(side);
  target.init(side, image.height(), bank());
  frqTrafo_.forward(image, spectrum_);
  kts_Float2DVecArr kOffsets(frqTrafo_.kernelCount());
  for (int32_t i = 0; i < kOffsets.size(); ++i) {
    kOffsets[i] = frqTrafo_.kernel(i).kOffset;
    frqTrafo_.response(i, spectrum_, target.response(i));
    addWave(kOffsets[i], side, target.response(i));
  }
  target.setKOffsets(kOffsets);
  target.finish();
}

bool kgc_AbsPyrTrf::matches(const kvc_Trafo& other) const {
  // The base test comes first: it fails for another class, so the cast is reached only for a
  // kgc_AbsPyrTrf.
  return kgc_SpectrumTrafo::matches(other) &&
         subPixelPrecision == kbs_as<kgc_AbsPyrTrf>(other).subPixelPrecision;
}

const kbs_ClassId& kgc_AbsPyrTrf::cueImageClass() const { return kgc_AbsPyrCueImg::descriptor(); }

void kgc_AbsPyrTrf::transform(const kim_Image& image, kvc_CueImage& out) {
  auto& target = kbs_as<kgc_AbsPyrCueImg>(out);
  const int32_t side = image.width();
  prepare(side);
  target.init(side, image.height(), bank());
  target.setSubPixelPrecision(subPixelPrecision);
  frqTrafo_.forward(image, spectrum_);
  for (int32_t i = 0; i < frqTrafo_.kernelCount(); ++i)
    frqTrafo_.response(i, spectrum_, target.response(i));
  target.finish();
}

void kgc_AbsPyrTrf::fields(kbs_FieldIo& io) {
  bankFields(io);
  io("sub pixel precision = ", subPixelPrecision);
}

// The transforms that compute pyramid jet images.
#pragma once

#include "gabor/spectrum_trafo.h"

// Has no setting besides the bank, so the inherited matches is enough.
class kgc_APhPyrTrf : public kgc_SpectrumTrafo<kgc_APhPyrTrf> {
 public:
  const kbs_ClassId& cueImageClass() const override;
  void transform(const kim_Image& image, kvc_CueImage& out) override;
  void fields(kbs_FieldIo& io) { bankFields(io); }
};

// Its flag changes the images, so matches compares it as well as the bank, and the inherited
// operator== follows because it calls matches.
class kgc_AbsPyrTrf : public kgc_SpectrumTrafo<kgc_AbsPyrTrf> {
 public:
  bool subPixelPrecision = false;  // of the images it fills

  bool matches(const kvc_Trafo& other) const override;
  const kbs_ClassId& cueImageClass() const override;
  void transform(const kim_Image& image, kvc_CueImage& out) override;
  // The bank comes first, then the flag.
  void fields(kbs_FieldIo& io);
};

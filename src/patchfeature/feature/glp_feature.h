// Compares small parts of the patch with grey-level templates. Each normalised cross-correlation is
// looked up in a table of its own, and the entries are added up.
#pragma once

#include "kernel/basic/float_arr.h"
#include "kernel/basic/number_arrs.h"
#include "patchfeature/feature/feature.h"

class qpf_GlpFeature : public kbs_ObjectImpl<qpf_GlpFeature, qpf_SizedFeature> {
 public:
  kbs_ByteArr ptcArr;   // the templates, one after the other
  kbs_ShortArr idxArr;  // where each of them lies in the patch: row * patch width + column
  // For each template, correlation * factor - offset picks an entry of its table.
  kbs_FloatArr facArr;
  kbs_FloatArr thrArr;
  kbs_FloatArr actArr;
  qpf_Size templateSize;
  int32_t tblSize = 0;

  // A correlation normalises itself, so `mean` and `invDev` are ignored.
  float activity(const uint8_t* patch, int32_t stride, float mean, float invDev) const override;

  void fields(kbs_FieldIo& io);

 private:
  float correlation(const uint8_t* patch, int32_t stride, int32_t element) const;
  void checkModel() const;
};

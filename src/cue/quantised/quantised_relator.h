// Scores quantised templates: a weighted correlation, scaled by both norms and calibrated. Reading
// or copying one prepares it; one that holds no trained data cannot be prepared, which is fatal.
#pragma once

#include "cue/quantised/quantised_correlation.h"
#include "cue/relator.h"
#include "kernel/basic/object_ref.h"

class qqc_Cue;

class qqc_Relator : public kbs_ObjectImpl<qqc_Relator, kvc_Relator> {
 public:
  qqc_Relator() = default;
  qqc_Relator(const qqc_Relator& other) : qqc_Relator() { *this = other; }
  qqc_Relator& operator=(const qqc_Relator& other);

  bool acceptsFirst(const kbs_ClassId& cueClass) const override;
  bool acceptsSecond(const kbs_ClassId& cueClass) const override;

  // The two differ on purpose. `relate` applies the factor for equal image stamps only to scores
  // below a threshold, and does not clamp. `relateMem` requires equal format, size and code width.
  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;
  float relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                  int32_t bWords) const override;

  // The correlation alone; that of a cue with itself is its squared norm.
  float rawRelate(const qqc_Cue& a, const qqc_Cue& b) const;

  bool usesImageStamp() const override { return true; }
  uint32_t imageStamp(const kvc_Cue& cue) const override;
  uint32_t imageStampMem(const uint32_t* tmpl, int32_t words) const override;

  void fields(kbs_FieldIo& io);

 private:
  struct Settings {
    float unbiasExp = 0;
    float groupFraction = 0;
    bool applyInternalDelta = false;
    float simFactor = 0;
    float simDelta = 0;
    bool logisticMap = false;
    float imageStampFactor = 1;
    float imageStampThr = 0.98f;
    int32_t cueFormatId = -1;  // of memory templates; -1 takes any
  };

  void prepare();

  kbs_ObjectRef data_;  // a kbs_ObjectSet: 0 weights, 1 bits of a code, 2 internal delta
  kbs_FloatArr trmThrArr_;
  Settings settings_;
  bool prepared_ = false;
  float internalDelta_ = 0;
  qqc_Correlation correlation_;
};

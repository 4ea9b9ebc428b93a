// A bank of Gabor kernels, the filters whose responses make up a jet (spatial_kernel.cpp explains
// them). Coefficient i of every jet belongs to kernel i of its bank.
#pragma once

#include "kernel/basic/float_arr.h"
#include "tensor/float2d_vec_arr.h"

class kgc_GaborParam : public kbs_ObjectImpl<kgc_GaborParam, kbs_Object> {
 public:
  // Of each kernel: its wave vector, in radians per pixel of the full picture, x to the right and y
  // upwards; the width of its envelope, sigma / |k| pixels; how far the envelope is followed.
  kts_Float2DVecArr kArr;
  kbs_FloatArr sigmaArr;
  kbs_FloatArr precisionArr;
  kbs_FloatArr absKArr;  // the lengths of the wave vectors; not part of the stream form

  bool parametric = false;  // made by `init`; then the six numbers tell all
  bool decreasing = false;  // the finest kernels come first
  int32_t levels = 0;
  int32_t directions = 0;
  float maximum = 0;
  float factor = 0;
  float sigma = 0;
  float precision = 0;

  // Directions over half a circle at each level, level after level. The wave vectors of level 0
  // have the length `maximum`, those of each further level `factor` times that of the one before.
  void init(int32_t levels, int32_t directions, double maximum, double factor, double sigma,
            double precision);
  void setSize(int32_t count);  // of an explicit bank, for overwriting

  int32_t kernelCount() const { return kArr.size(); }
  // Fatal unless every wave vector has a sigma and a precision. Files may leave some out, and
  // comparing jets needs neither.
  void requireEnvelopes() const;

  // The first kernel of a level, and of the last `count` levels. The bank must be decreasing.
  int32_t levelStart(int32_t level) const;
  int32_t levelStartFromEnd(int32_t count) const;

  bool operator==(const kbs_Object& other) const override;       // up to the last few digits
  virtual bool equalKernels(const kgc_GaborParam& other) const;  // their precision may differ
  void clear() override;  // no kernels; the flags and the six numbers stay
  void fields(kbs_FieldIo& io);

 private:
  void setAbsK();
  bool matches(const kgc_GaborParam& other, bool withPrecision) const;
};

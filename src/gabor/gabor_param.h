// A bank of Gabor kernels, the filters whose responses make up a jet (spatial_kernel.cpp explains
// them). Coefficient i of every jet belongs to kernel i of its bank.
#pragma once

#include "kernel/basic/float_arr.h"
#include "tensor/float2d_vec_arr.h"

// Of a bank that is made from levels and directions. Real ones have a few dozen. No data follow in
// the file, so its length doesn't limit them.
inline constexpr int32_t kgc_MAX_KERNELS = 256;

class kgc_GaborParam : public kbs_ObjectImpl<kgc_GaborParam, kbs_Object> {
 public:
  // One entry for each kernel. The wave vector k is in radians per pixel of the full picture, x to
  // the right and y upwards. The Gaussian envelope is sigma / |k| pixels wide, and the precision
  // sets how far out it is cut off.
  kts_Float2DVecArr kArr;
  kbs_FloatArr sigmaArr;
  kbs_FloatArr precisionArr;
  kbs_FloatArr absKArr;  // the lengths of the wave vectors; not part of the stream form

  bool parametric = false;  // made by `init`, so the six numbers below define the bank
  bool decreasing = false;  // the finest kernels come first
  int32_t levels = 0;
  int32_t directions = 0;
  float maximum = 0;
  float factor = 0;
  float sigma = 0;
  float precision = 0;

  // Makes the kernels level by level, with the directions spread evenly over half a circle. The
  // wave vectors of level 0 have the length `maximum`, those of each further level `factor` times
  // that of the one before.
  void init(int32_t levels, int32_t directions, double maximum, double factor, double sigma,
            double precision);
  void setSize(int32_t count);  // makes a non-parametric bank, which the caller fills

  int32_t kernelCount() const { return kArr.size(); }
  // Fatal unless every wave vector has a sigma and a precision. Files may leave some out, and
  // comparing jets needs neither.
  void requireEnvelopes() const;

  // The index of the first kernel of a level, and that of the first kernel of the last `count`
  // levels. The bank must be decreasing.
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

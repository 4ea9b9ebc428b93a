// The discrete Fourier transform of square images.
//
// The zero frequency of a spectrum lies in its middle, at (n/2, n/2); rows hold the vertical
// frequencies. The forward transform divides by n * n, so the zero frequency holds the mean of the
// image. The inverse transform does not scale.
//
// Keep one object for each image size, since the tables are rebuilt when the size changes.
#pragma once

#include "image/complex_image.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/number_arrs.h"

class kgc_Fft2D {
 public:
  // The source must be square, its side a power of two from 8 on. Source and target are byte,
  // float, complex or absolute-phase images, and may be one complex image. Byte and float targets
  // receive magnitudes; bytes don't clamp them, but keep the low 8 bits.
  void transform(const kim_Image& source, kim_Image& target, bool inverse);
  void forward(const kim_Image& source, kim_Image& target) { transform(source, target, false); }
  void inverse(const kim_Image& source, kim_Image& target) { transform(source, target, true); }

  void initTables(int32_t side);  // optional: the first transform calls it otherwise
  int32_t size() const { return size_; }

 private:
  int32_t size_ = 0;
  kbs_ComplexArr twiddleArr_;    // exp(2 pi i m / n)
  kbs_IntArr bitRevArr_;         // indices with their bits reversed
  kbs_ComplexArr columnArr_;     // the columns being transformed
  kbs_ComplexArr transposeArr_;  // the columns' transforms, as rows
  kim_ComplexImage workImage_;   // the source or the result when that one is not complex
};

// A grey picture at a rising sequence of scales, as the scanners see it. The picture is halved
// once per octave; what is left of the scale, at most 2, is done by bilinear interpolation.
//
//   pyramid.start(picture);
//   for (float scale = first; scale < last; scale *= step) {
//     pyramid.setScale(scale);
//     pyramid.resample(scaled);
//   }
//
// The buffers only grow, so a second picture of the same size allocates nothing.
#pragma once

#include "image/byte_image.h"
#include "image/row_resampler.h"

class kim_ScalePyramid {
 public:
  // Starts over and returns the picture of octave 0, for the caller to fill.
  kim_ByteImage& start();
  // Starts over with a copy of the picture or of its region. An empty region means all of it.
  void start(const kim_Image& picture);
  void start(const kim_Image& picture, const kts_IntRect& region);

  // Doubles the picture until it is fine enough for a scale below 1; optional, right after `start`.
  // On the way back to octave 0 it is decimated instead of averaged. A picture that would end up
  // with 2^31 pixels or more stays as it is.
  void enlargeFor(float scale);

  // Halves the picture while the scale exceeds 2^(octave + 1) and a pixel is left. Fatal unless the
  // scale is finite and its step above 0.
  void setScale(float scale);

  const kim_ByteImage& octaveImage() const { return images_[current_]; }
  int32_t octave() const { return octave_; }
  // The distance of two samples in 65536ths of a pixel of the octave image.
  uint32_t step() const { return step_; }
  // The size of the scaled picture: the largest n with n * step < 65536 * the side of the octave
  // image. It is 0 x 0 once the octave image is empty.
  int32_t width() const { return width_; }
  int32_t height() const { return height_; }

  // Below scale 1 the last row and column of the octave image are repeated.
  void resampleRow(int32_t y, uint8_t* out) const;
  // The scaled picture within a border of one grey level. Fatal for a negative border. From 2^31
  // pixels on the result is 0 x 0.
  void resample(kim_ByteImage& out, int32_t borderWidth = 0, int32_t borderHeight = 0,
                uint8_t borderLevel = 0) const;

 private:
  int32_t spare() const { return current_ == 1 ? 2 : 1; }
  void halve();

  kim_ByteImage images_[3];  // octave 0, and two buffers that the other octaves use in turn
  int32_t current_ = 0;
  int32_t octave_ = 0;
  uint32_t step_ = 0;
  int32_t width_ = 0;
  int32_t height_ = 0;
  kim_RowResampler resampler_;
};

// The rounded means of 2 x 2 pixels, from the corner (x, y) on; an odd last row or column is
// dropped. `half` must be another image.
void kim_halve(const kim_ByteImage& image, kim_ByteImage& half, int32_t x = 0, int32_t y = 0);

// How coarsely the block coder (jpv_coder.h) quantises.
#pragma once

#include "kernel/basic/int_arr.h"

class qpt_JpvParam : public kbs_ObjectImpl<qpt_JpvParam, kbs_Object> {
 public:
  float floor = 10;        // part of every step
  float factor = 7;        // the growth of a step with each unit of frequency
  float base = 40;         // the step of the DC coefficient is floor + base
  int32_t radius = 100;    // of the central ellipse, in percent of half the image's size
  int32_t outDownExp = 0;  // outside the ellipse the steps are doubled so many times, 0 to 31

  // One entry for each coefficient of a block. Steps are at least 1; reciprocals are in 1/65536.
  void stepTable(kbs_IntArr& out) const;
  void reciprocalTable(kbs_IntArr& out) const;

  void fields(kbs_FieldIo& io);
};

// The ellipse in the middle of an image that is not empty. The arithmetic wraps around in 32 bits,
// since the blocks of stored pre-templates were chosen that way.
class qpt_CentralEllipse {
 public:
  qpt_CentralEllipse(int32_t width, int32_t height, int32_t radius);

  // A point on the outline is neither inside nor outside.
  bool isInside(int32_t x, int32_t y) const { return squaredHalfChord(y) > squaredOffset(x); }
  bool isOutside(int32_t x, int32_t y) const { return squaredHalfChord(y) < squaredOffset(x); }

 private:
  // Lengths count in half pixels, and the height is stretched to the width.
  int32_t squaredOffset(int32_t x) const {
    const uint32_t offset = 2 * uint32_t(x) - width_;
    return int32_t(offset * offset);
  }
  int32_t squaredHalfChord(int32_t y) const {
    const auto offset = uint32_t(int32_t(aspect_ * (2 * uint32_t(y) - height_) + 128) >> 8);
    return int32_t(squaredRadius_ - offset * offset);
  }

  uint32_t width_;
  uint32_t height_;
  uint32_t aspect_;  // in 1/256
  uint32_t squaredRadius_;
};

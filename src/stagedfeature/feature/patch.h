// A feature never sees an image, only a patch: a window into the image's integral images. A patch
// owns nothing; the images must outlive every use of it.
#pragma once

#include <cmath>

#include "kernel/basic/int_arr.h"
#include "stagedfeature/family.h"

class kim_ByteImage;

// The pixels that a feature may read, counted from the corner of its patch.
struct qsf_Footprint {
  int32_t width = 0;
  int32_t height = 0;

  void include(qsf_Footprint other) {
    width = std::max(width, other.width);
    height = std::max(height, other.height);
  }
};

template <class Family>
class qsf_PatchBase : public kbs_Object {
 public:
  int32_t width = 0;
  int32_t height = 0;
  int32_t imgWidth = 0;
  int32_t imgHeight = 0;
  int32_t intWidth = 0;  // entries in a row of the integral images
  int32_t x = 0;         // the upper left pixel
  int32_t y = 0;
  // The entries at the upper left corner, in the sums of the pixels and of their squares.
  const uint32_t* linearCorner = nullptr;
  const uint32_t* squaredCorner = nullptr;

  // Whether the image is large enough for a feature at this place.
  bool hasRoomFor(qsf_Footprint footprint) const {
    return footprint.width <= imgWidth - x && footprint.height <= imgHeight - y;
  }

  // The variance of the first channel, given 1 / (width * height).
  float variance(float invArea) const {
    const float mean = float(sumAt(linearCorner)) * invArea;
    return float(sumAt(squaredCorner)) * invArea - mean * mean;
  }

 protected:
  void patchFields(kbs_FieldIo& io);  // Reading leaves the patch without images.

 private:
  uint32_t sumAt(const uint32_t* top) const {
    const uint32_t* bottom = top + height * intWidth;
    const int32_t right = width * Family::entriesPerPixel;
    return top[0] - top[right] - bottom[0] + bottom[right];
  }
};

inline float qsf_inverseDeviation(float variance) {
  return float(1.0 / std::sqrt(double(variance)));
}

class qcf_Patch : public kbs_ObjectImpl<qcf_Patch, qsf_PatchBase<qcf_ColourFamily>> {
 public:
  void fields(kbs_FieldIo& io);
};

class qlf_Patch : public kbs_ObjectImpl<qlf_Patch, qsf_PatchBase<qlf_GreyFamily>> {
 public:
  int32_t stride = 1;  // carried for the callers
  const uint8_t* pixelCorner = nullptr;

  // Covers the whole image, whose integral images it builds in the two arrays.
  void bindImage(const kim_ByteImage& image, kbs_IntArr& lin, kbs_IntArr& sqr);
  // False, and no move, when the window would leave the image.
  bool move(int32_t dx, int32_t dy);

  void fields(kbs_FieldIo& io);
};

// Room for the two integral images of a colour patch.
class qcf_PatchBuf : public kbs_ObjectImpl<qcf_PatchBuf, kbs_Object> {
 public:
  kbs_IntArr lin;
  kbs_IntArr sqr;

  void fields(kbs_FieldIo& io);
};

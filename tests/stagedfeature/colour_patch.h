// A colour patch that covers four planes of one size, with integral images summed the plain way.
#pragma once

#include <array>
#include <vector>

#include "image/byte_image.h"
#include "stagedfeature/feature/patch.h"

// Four neighbouring entries of a row belong to one pixel, one for each plane. The planes must be
// equal in size, since planes[0] alone sets the bounds.
class ColourPatch : public qcf_Patch {
 public:
  explicit ColourPatch(const std::array<kim_ByteImage, 4>& planes) {
    width = imgWidth = planes[0].width();
    height = imgHeight = planes[0].height();
    intWidth = 4 * (width + 1);
    sums_.resize(size_t(intWidth * (height + 1)));
    squares_.resize(sums_.size());
    for (int32_t row = 0; row < height; ++row) {
      for (int32_t i = 0; i < 4 * width; ++i) {
        const uint32_t pixel = planes[size_t(i % 4)](i / 4, row);
        extend(&sums_[size_t(row * intWidth + i)], pixel);
        extend(&squares_[size_t(row * intWidth + i)], pixel * pixel);
      }
    }
    linearCorner = sums_.data();
    squaredCorner = squares_.data();
  }
  // A copy's corner pointers would still point into the vectors of the original.
  ColourPatch(const ColourPatch&) = delete;

 private:
  void extend(uint32_t* upperLeft, uint32_t value) const {
    // Steps of 4 stay within a plane. For pixels 1, 2 above 3, 4 the last sum is 4 + 3 + 4 - 1 =
    // 10, where the second 4 is the left column's sum.
    upperLeft[intWidth + 4] = value + upperLeft[intWidth] + upperLeft[4] - upperLeft[0];
  }

  std::vector<uint32_t> sums_, squares_;
};

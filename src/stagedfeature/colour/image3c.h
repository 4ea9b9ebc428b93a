// What the colour detector scans: a section of the picture at one scale, three bytes a pixel,
// with a border where the section reaches beyond the picture.
#pragma once

#include "kernel/basic/int_arr.h"
#include "kernel/basic/number_arrs.h"
#include "tensor/float3d_vec.h"

class kim_Image;
class kim_IntImage;
class kim_SegmLCByteImage;
class kts_IntRect;

class qcf_Image3C : public kbs_ObjectImpl<qcf_Image3C, kbs_Object> {
 public:
  static constexpr int32_t channels = 3;

  int32_t width = 0;
  int32_t height = 0;
  kbs_ByteArr data;            // row by row
  int32_t colorFormat = 1000;  // sampleRegion sets 3: luminance, then the two chrominance bytes

  // Becomes a region of a picture, with pixels that are `scale` picture pixels wide. The source is
  // the picture from (offsetX, offsetY) on, after so many halvings; the region is given in the
  // picture's coordinates. Returns (x, y, s): pixel (i, j) lies at (x + i * s, y + j * s).
  //
  // Fatal unless the format is qcf_YUV0 and the source one that qcf_fullColourImage takes.
  kts_Float3DVec sampleRegion(const kim_Image& source, int32_t halvings, int32_t offsetX,
                              int32_t offsetY, const kts_IntRect& region, float scale,
                              int32_t format, float softening, kbs_IntArr& work);
  // Continues the inner block outwards, blurred and fading to mid-grey. With each step the share
  // `softening` of the colour is left.
  void fillBorder(int32_t left, int32_t right, int32_t top, int32_t bottom, float softening);
  // Sums of the channels and of their squares over some rows, in cells of four entries whose last
  // is 0. The top row and the left cell of each row are 0.
  void integralImages(int32_t top, int32_t rows, kim_IntImage& linear, kim_IntImage& squared) const;

  // Also from an RGB image and from one that qcf_fullColourImage takes.
  kbs_Object& copy(const kbs_Object& other) override;
  void clear() override;
  void fields(kbs_FieldIo& io);

 private:
  void setSize(int64_t newWidth, int64_t newHeight);
  void requirePixels() const;
};

// Fatal unless the image is a kim_SegmLCByteImage with a colour for each pixel.
const kim_SegmLCByteImage& qcf_fullColourImage(const kim_Image& image);

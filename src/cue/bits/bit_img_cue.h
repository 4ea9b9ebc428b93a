// A whole normalised face with one bit a pixel: set where the pixel is brighter than its
// surroundings, which leaves slow changes of the lighting out. It has no memory form, and only the
// relators of bit_img_relator.h compare it.
#pragma once

#include "cue/bits/block_search.h"
#include "cue/cue.h"
#include "image/int_image.h"
#include "kernel/basic/object_ref.h"

class kim_ByteImage;

class qfh_BitImgCue : public kbs_ObjectImpl<qfh_BitImgCue, kvc_Cue> {
 public:
  int32_t width = 0;       // in bits
  kim_IntImage image;      // 32 pixels in a word, the leftmost in the lowest bit
  kbs_ObjectRef refGraph;  // optional: the landmarks in this image, a kgp_SpatialGraph

  // Compares each pixel with the mean of the square of side 2 * radius + 1 around it, which counts
  // as black where it leaves the picture. A negative radius is fatal.
  void binarize(const kim_ByteImage& grey, int32_t radius);

  qfh_BitRows rows() const;

  // (x, y) is the block's upper left pixel, and block_search.h gives its packing. A block that
  // leaves the image is fatal.
  void extractBlock32(int32_t x, int32_t y, uint32_t out[32]) const;
  void extractBlock16(int32_t x, int32_t y, uint32_t out[8]) const;
  uint32_t blockDistance32(int32_t x, int32_t y, const uint32_t block[32]) const;

  // The least distance of the block to those that begin in the window; the first such place, row by
  // row, goes to bestX and bestY. Blocks that touch the right or the lower edge are not tried. When
  // no place is left, the result is 0xFFFFFFFF and neither is written.
  uint32_t searchBlock32(int32_t x, int32_t y, int32_t windowWidth, int32_t windowHeight,
                         const uint32_t block[32], int32_t* bestX, int32_t* bestY) const;
  uint32_t searchBlock16(int32_t x, int32_t y, int32_t windowWidth, int32_t windowHeight,
                         const uint32_t block[8], int32_t* bestX, int32_t* bestY) const;

  void fields(kbs_FieldIo& io);
};

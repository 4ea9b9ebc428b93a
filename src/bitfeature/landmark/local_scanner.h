// Walks a window over small regions of one bit image (bit_cursor.h tells where a walk goes).
//
// The image may be reduced by 2^scaleExp first. Each offset of that reduction is a phase, and all
// phases together reach every pixel. A position's index counts row by row through the positions of
// the region, and holds only for that region and phase.
#pragma once

#include "bitfeature/scan/bit_cursor.h"
#include "image/byte_image.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/scratch.h"

class qbf_LocalScanner : public kbs_ObjectImpl<qbf_LocalScanner, kbs_Object> {
 public:
  static constexpr int32_t maxScaleExp = 15;

  // Set these before the image. The patch is in samples of the reduced image.
  int32_t patchWidth = 24;
  int32_t patchHeight = 24;
  int32_t scaleExp = 0;

  // Each of these moves the window to the region's corner. A new bit image is fatal when it is not
  // larger than the outer box.
  void setImage(const kim_ByteImage& image, const qbf_BitParam& param);  // first phase, all of it
  void setBitParam(const qbf_BitParam& param);  // other radii reset the region for this phase
  void setRegion(const kts_IntRect& region);    // in pixels of the image
  bool nextPhase();                             // x changes fastest; false after the last

  bool next() { return cursor().next(patchSize(), 1); }
  void moveTo(int32_t index);  // fatal unless it is a position of the region
  const uint32_t* columnWords() const { return work_->cursor.columnWords(); }
  int32_t positionIndex() const { return indexAt(work_->cursor.position()); }
  int32_t indexAt(const kts_Int2DVec& position) const;
  int32_t positionsPerRow() const;  // 0 or less when the region is too narrow

  // A window's upper left corner and its centre, in pixels of the image. In too narrow a region
  // every index stands for its corner.
  kts_Float2DVec positionOf(int32_t index) const;
  kts_Float2DVec centreOf(int32_t index) const { return positionOf(index) + halfWindow(); }
  // The mean centre, weighted by the activities, and as the result the probability that at least
  // one window is right. Both are 0 unless the activities add up to more than 0.
  float weightedPosition(const kbs_IntArr& indices, const kbs_FloatArr& activities,
                         kts_Float2DVec& centre) const;

  kts_Int2DVec patchSize() const { return {patchWidth, patchHeight}; }
  qbf_BitCursor& cursor() { return work_->cursor; }

  void fields(kbs_FieldIo& io);

 private:
  void reduce();
  void buildBitImage();
  kts_Int2DVec positionAt(int32_t index) const;
  kts_Float2DVec halfWindow() const;

  qbf_BitParam bitParam_;

  struct Work {
    kim_ByteImage source;
    kim_ByteImage halves[2];  // take turns; the first ends up with the reduced image
    kts_Int2DVec phase;
    kts_IntRect region;
    qbf_BitCursor cursor;
  };
  kbs_Scratch<Work> work_;
};

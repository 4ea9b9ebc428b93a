// What the scanners share that walk a window over the bit images of a picture, scale by scale.
// Set the parameters, call `init`, then any of the moves. bit_cursor.h tells where a walk goes.
//
// A window's index is y * bitWidth() + x, except for `indexOf`, which counts within the region.
#pragma once

#include "bitfeature/scan/bit_cursor.h"
#include "image/scale_pyramid.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/scratch.h"
#include "tensor/float3d_vec.h"

class qbf_PyramidScanner : public kbs_Object {
 public:
  int32_t patchWidth = 24;
  int32_t patchHeight = 24;
  float minScale = 1.0f;  // is scanned even when it is above the limit
  float maxScale = 6.0f;  // negative: only the picture sets a limit
  float scaleStep = 1.1f;
  int32_t borderWidth = 0;
  int32_t borderHeight = 0;  // at most 31
  bool preFilter = false;
  // A window this large, and one pixel larger than the patch, must fit the picture at the limit.
  int32_t minWidth = -1;
  int32_t minHeight = -1;

  // Each of these moves the window to the region's corner. A new bit image resets the region. It is
  // empty, without even a border, when the scaled picture is not larger than the outer box.
  void init(const kim_ByteImage& image, const qbf_BitParam& param);
  bool nextScale();            // false from the limit on; fatal when the scale would not grow
  bool setScale(float scale);  // false above the limit; fatal below the current scale
  void setBitParam(const qbf_BitParam& param);
  void setRegion(const kts_IntRect& rect) { cursor().setRegion(rect); }
  // For the windows from x - width / 2 to x + width - 2, and the same down the rows.
  void setRegionAround(int32_t index, int32_t width, int32_t height);

  bool nextPosition(int32_t stride) { return cursor().next(patchSize(), stride); }
  // False unless the window fits the bit image and, when it changes rows, leaves a row below it.
  // Fatal unless the region is the whole bit image.
  bool setPosition(int32_t x, int32_t y);

  // Between a window's corner in the picture and its place in the bit image of this scale.
  kts_Int2DVec nearestPosition(const kts_Float2DVec& corner) const;
  int32_t indexOf(const kts_Float2DVec& corner) const;
  kts_Float3DVec windowAt(const kts_Int2DVec& position) const;  // the corner and the scale
  int32_t indexAt(const kts_Int2DVec& position) const {
    return position.y * bitWidth() + position.x;
  }
  kts_Int2DVec positionAt(int32_t index) const { return {index % bitWidth(), index / bitWidth()}; }

  // Of windows that share more than `threshold` of their area, the stronger stays. Returns how many
  // stay; they are sorted, strongest first, unless the threshold is 1 or more.
  int32_t suppressOverlaps(float threshold, kbs_IntArr& indices, kbs_FloatArr& activities);

  float scale() const { return work_->scale; }
  int32_t bitWidth() const { return work_->cursor.image().width(); }
  int32_t bitHeight() const { return work_->cursor.image().height(); }
  bool hasBits() const { return bitWidth() > 0; }
  kts_Int2DVec patchSize() const { return {patchWidth, patchHeight}; }
  const kts_IntRect& region() const { return work_->cursor.region(); }
  const kts_Int2DVec& position() const { return work_->cursor.position(); }
  const uint32_t* columnWords() const { return work_->cursor.columnWords(); }
  qbf_BitCursor& cursor() { return work_->cursor; }

 protected:
  // The fields came in groups; an older form has only the first few groups.
  enum FieldGroup { sizesAndScales, borders, filter, minSizes };
  void scannerFields(kbs_FieldIo& io, FieldGroup last);

  const kim_ScalePyramid& pyramid() const { return work_->pyramid; }
  // Called once for each scale, before its rows are asked for, which may happen several times.
  virtual void beginScale() = 0;
  virtual const uint8_t* sampleRow(int32_t y) = 0;

 private:
  void enterScale(float scale);
  void buildBitImage();

  qbf_BitParam bitParam_;

  struct Work {
    kim_ScalePyramid pyramid;
    float scale = 1.0f;
    float scaleLimit = 0;
    qbf_BitCursor cursor;
    std::vector<kts_Int2DVec> positions;  // of the windows under suppression
  };
  kbs_Scratch<Work> work_;
};

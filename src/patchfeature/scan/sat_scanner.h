// Moves a window over a grey picture at a rising sequence of scales. For each scale the picture is
// shrunk, framed in mid-grey and turned into integral images ("summed-area tables").
#pragma once

#include "image/scale_pyramid.h"
#include "kernel/basic/scratch.h"
#include "patchfeature/scan/window_sums.h"
#include "tensor/float3d_vec.h"

class qpf_RollEstimator;

struct qpf_SatScanParam {
  int32_t patchWidth = 24;
  int32_t patchHeight = 24;
  float minScale = 1;  // at least 1
  float maxScale = 6;  // no limit when negative
  float scaleStep = 1.1f;
  int32_t borderWidth = 0;
  int32_t borderHeight = 0;  // at most 31
};

// Positions are the window's upper left corner in the scaled picture, border included. A
// kts_Float3DVec gives that corner in the scanned region, and the scale.
class qpf_SatScanner : public kbs_ObjectImpl<qpf_SatScanner, kbs_Object>, public qpf_SatScanParam {
 public:
  qpf_SatScanner() = default;
  qpf_SatScanner(const qpf_SatScanner& other) : qpf_SatScanner() { *this = other; }
  qpf_SatScanner& operator=(const qpf_SatScanner& other);  // only the parameters

  // Copies the region and goes to the first scale. A region without area means the whole picture.
  void init(const kim_ByteImage& image, const kts_IntRect& region);
  bool nextScale();  // fatal when the step doesn't make the scale grow

  void resetPosition() { x_ = y_ = 0; }
  // Row by row. The windows that touch the right or the lower edge are not visited.
  bool nextPosition(int32_t step);
  // False when the window would reach beyond the right edge or touch the lower one.
  bool setPosition(int32_t x, int32_t y);
  // The same after going to the window's scale, unless that is too large for the picture. A smaller
  // scale than the current one is fatal.
  bool moveToWindow(const kts_Float3DVec& corner);

  // From the region to a position at the current scale, and back.
  void scanPosition(const kts_Float3DVec& corner, int32_t& x, int32_t& y) const;
  kts_Float3DVec regionCorner(int32_t x, int32_t y) const {
    return {float(x - borderWidth) * scale_, float(y - borderHeight) * scale_, scale_};
  }

  // qpf_NOT_JUDGED when the window has too little contrast (see qpf_WindowTest) or the feature no
  // room.
  float windowActivity(const qpf_Feature& feature, float contrastThreshold) const {
    return sums_.activity(feature, x_, y_, {patchSize(), contrastThreshold});
  }
  // Fatal when the window at (x, y) doesn't lie in the scaled picture.
  float estimateRoll(const qpf_RollEstimator& estimator, int32_t x, int32_t y, float centre,
                     float width, float* bestActivity) const;

  qpf_Size patchSize() const { return {patchWidth, patchHeight}; }
  float scale() const { return scale_; }
  float maxUsableScale() const { return maxUsableScale_; }
  int32_t x() const { return x_; }
  int32_t y() const { return y_; }
  const kim_ByteImage& scaledImage() const { return scaledImage_; }
  int32_t paddedWidth() const { return scaledImage_.width(); }
  int32_t paddedHeight() const { return scaledImage_.height(); }
  // The window's upper left pixel; rows lie paddedWidth bytes apart.
  const uint8_t* windowPixels() const { return scaledImage_.row(y_) + x_; }
  const qpf_WindowSums& sums() const { return sums_; }

  void releaseBuffers() override;
  void fields(kbs_FieldIo& io);

 private:
  void setScale(float scale);
  void positionAt(const kts_Float3DVec& corner, float scale, int32_t& x, int32_t& y) const;

  kbs_Scratch<kim_ScalePyramid> pyramid_;
  kim_ByteImage scaledImage_;
  qpf_WindowSums sums_;
  float scale_ = 1;
  float maxUsableScale_ = 0;
  int32_t x_ = 0;
  int32_t y_ = 0;
};

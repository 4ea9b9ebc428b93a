// Moves a window over a small region of a grey picture, at one scale.
#pragma once

#include "patchfeature/scan/window_sums.h"
#include "tensor/rect.h"

class qpf_LocalScanner : public kbs_ObjectImpl<qpf_LocalScanner, kbs_Object> {
 public:
  qpf_LocalScanner() = default;
  qpf_LocalScanner(const qpf_LocalScanner& other) : qpf_LocalScanner() { *this = other; }
  qpf_LocalScanner& operator=(const qpf_LocalScanner& other);  // only the patch size

  int32_t patchWidth = 24;
  int32_t patchHeight = 24;

  // Both put the window into the upper left corner of the region. At first that is the whole
  // picture; any other is clipped to it.
  void setImage(const kim_ByteImage& image);
  void setRegion(const kts_IntRect& region);

  // Row by row. Apart from the first one, no window touches the region's right or lower edge.
  bool next(int32_t step);
  bool nextRow(int32_t step);
  int32_t x() const { return x_; }
  int32_t y() const { return y_; }

  // qpf_NOT_JUDGED when the window has too little contrast (see qpf_WindowTest), or when it or the
  // feature has no room in the picture.
  float windowActivity(const qpf_Feature& feature, float minVar) const {
    return sums_.activity(feature, x_, y_, {{patchWidth, patchHeight}, minVar});
  }
  // The same for this window and all that next(1) visits in its row; valid until the next call.
  const krt_TmplArr<float>& rowActivities(const qpf_Feature& feature, float minVar);

  void fields(kbs_FieldIo& io);

 private:
  qpf_WindowSums sums_;
  kts_IntRect region_;
  int32_t x_ = 0;
  int32_t y_ = 0;
  krt_TmplArr<float> invDevs_;
  krt_TmplArr<float> activities_;
};

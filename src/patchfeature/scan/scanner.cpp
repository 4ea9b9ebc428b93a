/*
 * Resamples each scale into a bordered grey image and serves its rows to the bit scanner.
 */
#include "patchfeature/scan/scanner.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qpf_Scanner, qbf_PyramidScanner);

qpf_Scanner& qpf_Scanner::assign(const qpf_Scanner& other) {
  copy(other);
  return *this;
}

void qpf_Scanner::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  scannerFields(io, minSizes);
}

void qpf_Scanner::buildGreyImage() {
  krt_require(patchWidth > 0 && patchHeight > 0 && borderHeight <= 31);
  pyramid().resample(*grey_, borderWidth, borderHeight, 0);
}

const uint8_t* qpf_Scanner::sampleRow(int32_t y) {
  // Needs the grey image of the current scale: 100 columns with a borderWidth of 4 call for 108.
  krt_require(grey_->width() - int64_t(2) * borderWidth == pyramid().width() &&
              grey_->height() - int64_t(2) * borderHeight == pyramid().height());
  return grey_->row(borderHeight + y) + borderWidth;
}

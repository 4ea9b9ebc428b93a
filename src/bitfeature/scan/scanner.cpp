#include "bitfeature/scan/scanner.h"

#include <algorithm>

#include "kernel/runtime/object_class.h"

KBS_CLASS(qbf_Scanner, qbf_PyramidScanner);

void qbf_Scanner::fields(kbs_FieldIo& io) {
  // Each version after 100 has added one group.
  scannerFields(io, FieldGroup(std::max(io.bareVersion(103), 100) - 100));
}

void qbf_Scanner::beginScale() { row_->resize(size_t(pyramid().width())); }

const uint8_t* qbf_Scanner::sampleRow(int32_t y) {
  pyramid().resampleRow(y, row_->data());
  return row_->data();
}

/*
 * Builds bit images from a source image and converts between window positions, their indices and
 * image pixels. setImage keeps the source, because each new phase and each change of radii starts
 * from it again. The region is kept in pixels and translated to samples for the cursor. Indices
 * are counted from the region's corner with its number of positions per row, so they must be used
 * before the region or the phase changes.
 */
#include "bitfeature/landmark/local_scanner.h"

#include "image/scale_pyramid.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qbf_LocalScanner, kbs_Object);

void qbf_LocalScanner::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("patch width =  ", patchWidth);
  io("patch height = ", patchHeight);
  io("scale exp =    ", scaleExp);
  if (io.reading()) krt_require(scaleExp >= 0 && scaleExp <= maxScaleExp);
}

void qbf_LocalScanner::setImage(const kim_ByteImage& image, const qbf_BitParam& param) {
  krt_require(patchWidth >= 0 && patchHeight >= 0 && scaleExp >= 0 && scaleExp <= maxScaleExp);
  work_->source.assign(image);
  work_->phase = {0, 0};
  work_->region.set(0, 0, image.width(), image.height());
  bitParam_ = param;
  reduce();
  buildBitImage();
}

void qbf_LocalScanner::reduce() {
  if (scaleExp == 0) return;
  kim_ByteImage* const halves = work_->halves;
  // The phase enters the first halving only, where it still counts source pixels. The buffers
  // alternate so that the last result lands in halves[0]: with scaleExp 3 the order is 0, 1, 0,
  // with scaleExp 2 it is 1, 0.
  kim_halve(work_->source, halves[(scaleExp - 1) % 2], work_->phase.x, work_->phase.y);
  for (int32_t left = scaleExp - 1; left > 0; --left)
    kim_halve(halves[left % 2], halves[(left - 1) % 2]);
}

void qbf_LocalScanner::buildBitImage() {
  const kim_ByteImage& reduced = scaleExp == 0 ? work_->source : work_->halves[0];
  krt_require(bitParam_.hasRoom(reduced.width(), reduced.height()));
  cursor().build({reduced.width(), reduced.height()}, [&](int32_t y) { return reduced.row(y); },
                 bitParam_, {0, 0});
}

void qbf_LocalScanner::setBitParam(const qbf_BitParam& param) {
  // Equal radii leave the bit image as it is, and only the window goes back.
  if (!param.sameRadii(bitParam_)) {
    bitParam_ = param;
    buildBitImage();
  }
  cursor().rewind();
}

// The phase is not taken off, so the positions of a region shift with it.
void qbf_LocalScanner::setRegion(const kts_IntRect& region) {
  // Kept in pixels so that nextPhase can set the same region on its new bit image. With scaleExp
  // 2, pixels 10 to 31 become samples 2 to 7.
  work_->region = region;
  cursor().setRegion({region.vecMin.x >> scaleExp, region.vecMin.y >> scaleExp,
                      region.vecMax.x >> scaleExp, region.vecMax.y >> scaleExp});
}

bool qbf_LocalScanner::nextPhase() {
  kts_Int2DVec& phase = work_->phase;
  const int32_t period = 1 << scaleExp;
  // With scaleExp 1 the phases are (0, 0), (1, 0), (0, 1) and (1, 1). The next step leaves y at 2,
  // so further calls stay false until setImage starts over.
  if (phase.y >= period) return false;
  phase = phase.x + 1 < period ? kts_Int2DVec(phase.x + 1, phase.y) : kts_Int2DVec(0, phase.y + 1);
  if (phase.y == period) return false;
  reduce();
  buildBitImage();
  setRegion(work_->region);
  return true;
}

// A region 30 samples wide gives a patch of 24 six positions, at offsets 0 to 5. Index 14 is then
// column 2 of row 2.
int32_t qbf_LocalScanner::positionsPerRow() const {
  return work_->cursor.region().width() - patchWidth;
}

int32_t qbf_LocalScanner::indexAt(const kts_Int2DVec& position) const {
  const kts_Int2DVec offset = position - work_->cursor.region().vecMin;
  return int32_t(offset.x + int64_t(positionsPerRow()) * offset.y);
}

kts_Int2DVec qbf_LocalScanner::positionAt(int32_t index) const {
  const int32_t columns = positionsPerRow();
  const kts_Int2DVec corner = work_->cursor.region().vecMin;
  return columns > 0 ? corner + kts_Int2DVec(index % columns, index / columns) : corner;
}

void qbf_LocalScanner::moveTo(int32_t index) {
  krt_require(index >= 0 && positionsPerRow() > 0);
  const kts_IntRect& region = cursor().region();
  const int32_t row = index / positionsPerRow();
  // The row where the window already stands is accepted even if the region is lower than the
  // patch; another row must leave room for it.
  krt_require(row == cursor().position().y - region.vecMin.y ||
              row < region.height() - patchHeight);
  cursor().moveTo(positionAt(index));
}

kts_Float2DVec qbf_LocalScanner::positionOf(int32_t index) const {
  const kts_Int2DVec at = positionAt(index);
  // Undoes the reduction: sample 5 with scaleExp 2 and phase 3 is pixel 5 * 4 + 3 = 23.
  return {float((int64_t(at.x) << scaleExp) + work_->phase.x),
          float((int64_t(at.y) << scaleExp) + work_->phase.y)};
}

kts_Float2DVec qbf_LocalScanner::halfWindow() const {
  return {float(int64_t(patchWidth) << scaleExp) * 0.5f,
          float(int64_t(patchHeight) << scaleExp) * 0.5f};
}

float qbf_LocalScanner::weightedPosition(const kbs_IntArr& indices, const kbs_FloatArr& activities,
                                         kts_Float2DVec& centre) const {
  krt_require(activities.size() >= indices.size());
  kts_Float2DVec sum;
  float weight = 0, allWrong = 1;
  for (int32_t i = 0; i < indices.size(); ++i) {
    const kts_Float2DVec corner = positionOf(indices[i]);
    sum += kts_Float2DVec(corner.x * activities[i], corner.y * activities[i]);
    weight += activities[i];
    // Takes the activities as independent probabilities: two windows of 0.5 are both wrong with
    // 0.25, so the result is 0.75.
    allWrong = float((1.0 - activities[i]) * allWrong);
  }
  centre = {0, 0};
  if (!(weight > 0)) return 0;
  const float inverse = 1 / weight;
  centre = kts_Float2DVec(sum.x * inverse, sum.y * inverse) + halfWindow();
  return 1 - allWrong;
}

// There are two orders of evaluation, and models rely on the last digits of each. A patch, and a
// window of a feature without thresholds, scale every rectangle by the inverse deviation. The
// stages of a window scale only the sum of a weak classifier's rectangles.
#include "patchfeature/feature/rect_feature.h"

#include <array>

#include "image/integral.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/feature/table_bin.h"

KBS_CLASS(qpf_RectFeature, qpf_TurnableFeature);

// The extra row and column of zeros let a rectangle at the patch's upper or left edge use the same
// four-corner sum as any other.
void qpf_integralImage(const uint8_t* patch, int32_t stride, int32_t width, int32_t height,
                       uint32_t* integral) {
  std::fill_n(integral, width + 1, 0u);
  for (int32_t y = 0; y < height; ++y) {
    const uint32_t* above = integral;
    integral += width + 1;
    integral[0] = 0;
    kim_integralRow(patch + ptrdiff_t(y) * stride, width, above + 1, integral + 1);
  }
}

auto qpf_RectFeature::corner(int32_t i) const -> GridPoint {
  // The integral image is one entry wider than the patch. For a patch width of 24, index 53 is
  // column 3 of row 2, since 53 = 2 * 25 + 3.
  const int64_t gridWidth = int64_t(patchSize.width) + 1;
  return {idxArr[i] % gridWidth, idxArr[i] / gridWidth};
}

auto qpf_RectFeature::placedFor(int32_t stride) const -> const Work& {
  Work& work = *work_;
  // The stride is the only key of this cache. A change to the model arrays goes unnoticed until
  // the stride changes or is reset, and a call with another stride overwrites what an earlier
  // reference points to.
  if (work.stride == stride) return work;
  // Weak classifiers behind the last closed stage would be left out by meanStageMargin, and
  // runningSum subtracts the last threshold as a real one. So a model with thresholds must close a
  // stage at its end.
  krt_require(rejArr.size() == 0 || closesStage(cntArr.size() - 1));

  const auto offset = [&](int32_t i) {
    const GridPoint point = corner(i);
    // The same corner moves with the stride: column 3 of row 2 is entry 2 * 641 + 3 = 1285 in an
    // image with a stride of 641.
    return int32_t(point.y * stride + point.x);
  };
  work.rects.clear();
  for (int32_t r = 0, rects = cntArr.sum(); r < rects; ++r)
    work.rects.push_back(
        {offset(4 * r), offset(4 * r + 1), offset(4 * r + 2), offset(4 * r + 3), wgtArr[r]});
  work.stages.clear();
  // Thresholds of -1e20, 0.5, -1e20, 1.2 give two stages, which end at 2 and 4.
  for (int32_t weak = 0; weak < cntArr.size(); ++weak)
    if (closesStage(weak)) work.stages.push_back({weak + 1, rejArr[weak]});
  work.stride = stride;
  return work;
}

float qpf_RectFeature::activation(int32_t weak, float response) const {
  return table(weak)[qpf_tableBin(response - thrArr[weak], tblSize)];
}

// Tests the sum after every weak classifier instead of walking stages; the -1e20 entries lie far
// below any ordinary sum. A rejection therefore reports the index of the weak classifier, where
// meanStageMargin reports that of the stage.
float qpf_RectFeature::runningSum(const uint32_t* window, int32_t stride, float factor) const {
  const PlacedRect* rect = placedFor(stride).rects.data();
  const bool staged = rejArr.size() > 0;
  const int32_t weakCount = cntArr.size();
  float sum = 0;
  for (int32_t weak = 0; weak < weakCount; ++weak) {
    float response = 0;
    // The unsigned corner entries may have wrapped around. Their combination is still right as
    // long as the rectangle's own total fits into 32 bits.
    for (const PlacedRect* end = rect + cntArr[weak]; rect != end; ++rect)
      response += float(rect->sum(window)) * rect->weight * factor;
    sum += activation(weak, response);
    if (staged && rejArr[weak] > sum) return qpf_rejectedAt(weak);
  }
  // A last sum of 3.5 against a threshold of 1.5 gives 0.5 for four weak classifiers.
  return staged ? (sum - rejArr[weakCount - 1]) / float(weakCount) : sum;
}

float qpf_RectFeature::meanStageMargin(const uint32_t* window, int32_t stride, float factor) const {
  const Work& work = placedFor(stride);
  const PlacedRect* rect = work.rects.data();
  const int32_t stageCount = int32_t(work.stages.size());
  float sum = 0;
  float margins = 0;
  // `weak`, `rect` and `sum` all run on from stage to stage, so a threshold is compared with the
  // total of every weak classifier so far, not with that of its stage alone.
  for (int32_t s = 0, weak = 0; s < stageCount; ++s) {
    const Stage& stage = work.stages[size_t(s)];
    for (; weak < stage.end; ++weak) {
      float response = 0;
      for (const PlacedRect* end = rect + cntArr[weak]; rect != end; ++rect)
        response += float(int32_t(rect->sum(window))) * rect->weight;
      sum += activation(weak, response * factor);
    }
    if (stage.threshold > sum) return qpf_rejectedAt(s);
    // Sums of 2 and 3.5 against thresholds of 0.5 and 1.5 leave margins of 1.5 and 2, and the
    // answer is their mean, 1.75.
    margins += sum - stage.threshold;
  }
  return margins / float(stageCount);
}

float qpf_RectFeature::integralActivity(const uint32_t* window, int32_t stride,
                                        float invDev) const {
  // An empty model must leave before the evaluation, which counts on a last weak classifier when
  // there are thresholds.
  if (cntArr.size() == 0) return 0;
  return rejArr.size() == 0 ? runningSum(window, stride, invDev)
                            : meanStageMargin(window, stride, invDev);
}

float qpf_RectFeature::patchIntegralActivity(const uint32_t* integral, float factor) const {
  return cntArr.size() == 0 ? 0 : runningSum(integral, patchSize.width + 1, factor);
}

float qpf_RectFeature::activity(const uint8_t* patch, int32_t stride, float, float invDev) const {
  if (cntArr.size() == 0) return 0;
  kim_IntImage& integral = work_->patchIntegral;
  // The size must match the stride of patchSize.width + 1 that patchIntegralActivity passes on.
  // When windows of another stride were judged before, the rectangles are placed anew.
  integral.setSize(patchSize.width + 1, patchSize.height + 1);
  qpf_integralImage(patch, stride, patchSize.width, patchSize.height, kim_words(integral));
  return patchIntegralActivity(kim_words(integral), invDev);
}

void qpf_RectFeature::transform(Transform how) {
  // Which old corner becomes the upper left, upper right, lower left and lower right one.
  using Order = std::array<int32_t, 4>;
  // A clockwise turn brings the old lower left corner (2) to the upper left and the old upper left
  // one (0) to the upper right. Without this reordering the four-corner sum would get wrong signs.
  const Order from = how == Transform::clockwise          ? Order{2, 0, 3, 1}
                     : how == Transform::counterClockwise ? Order{1, 3, 0, 2}
                     : how == Transform::leftRight        ? Order{1, 0, 3, 2}
                                                          : Order{2, 3, 0, 1};
  const qpf_Size size = transformedSize(how);
  for (int32_t first = 0, end = 4 * cntArr.sum(); first < end; first += 4) {
    // The new corners are collected here first, because writing them straight into idxArr would
    // destroy old ones that are still to be read.
    std::array<int16_t, 4> moved;
    for (size_t i = 0; i < 4; ++i) {
      const GridPoint point = transformed(corner(first + from[i]), how);
      moved[i] = toWord(point.y * (int64_t(size.width) + 1) + point.x);
    }
    std::copy(moved.begin(), moved.end(), &idxArr[first]);
  }
  // corner() decodes the old indices with the old width, so the size may change only after the
  // last rectangle.
  patchSize = size;
  // The placed rectangles still describe the old model. No evaluation uses a stride of -1, so the
  // next one rebuilds them.
  work_->stride = -1;
}

void qpf_RectFeature::checkModel() const {
  const int64_t weakCount = cntArr.size();
  if (weakCount == 0) return;
  krt_require(patchSize.width >= 1 && patchSize.height >= 1 && tblSize >= 1);
  // The total is kept in 64 bits so that neither it nor 4 * rects can overflow before the array
  // sizes are compared.
  int64_t rects = 0;
  for (const int16_t rectsOfWeak : cntArr) {
    krt_require(rectsOfWeak >= 0);
    rects += rectsOfWeak;
  }
  krt_require(idxArr.size() >= 4 * rects && wgtArr.size() >= rects);
  krt_require(thrArr.size() >= weakCount && actArr.size() >= weakCount * tblSize);
  krt_require(rejArr.size() == 0 || rejArr.size() >= weakCount);
  // Row `height` is allowed because the integral image has one row more than the patch: 24 x 24
  // pixels have indices up to 24 * 25 + 24 = 624. The column needs no test, as the remainder keeps
  // it in range.
  for (int32_t i = 0; i < 4 * rects; ++i)
    krt_require(idxArr[i] >= 0 && corner(i).y <= patchSize.height);
}

void qpf_RectFeature::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("patch width =  ", patchSize.width);
  io("patch height = ", patchSize.height);
  io("tbl size =     ", tblSize);
  io("idx arr =      ", idxArr);
  io("cnt arr =      ", cntArr);
  io("wgt arr =      ", wgtArr);
  io("thr arr =      ", thrArr);
  io("act arr =      ", actArr);
  io("rej arr =      ", rejArr);
  // Data of an earlier version has no rates, so the members keep the values they had.
  if (version >= 101) {
    io("prp trn fpr =  ", trainFpr);
    io("prp trn fnr =  ", trainFnr);
    io("prp tst fpr =  ", testFpr);
    io("prp tst fnr =  ", testFnr);
  }
  if (io.reading()) {
    // Offsets placed for the previous model would otherwise be used again whenever the stride
    // happens to be the same.
    work_.reset();
    checkModel();
  }
}

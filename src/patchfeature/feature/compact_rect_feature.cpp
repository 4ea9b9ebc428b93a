/*
 * Packs a qpf_RectFeature into one array of 16-bit words and evaluates it in integers. After a
 * header with the factor and the number of stages, each stage holds its count of weak classifiers,
 * and each of these its count of rectangles, the rectangles, a threshold and a table of
 * activations. Encoder writes this layout, while integralActivity and forEachRect walk through it,
 * so a change of the layout concerns all three. Conversion and reading end in checkModel, on whose
 * limits the unchecked evaluation relies.
 */
#include "patchfeature/feature/compact_rect_feature.h"

#include <algorithm>
#include <cmath>

#include "kernel/basic/object_arr.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/feature/rect_feature.h"

KBS_CLASS(qpf_CompactRectFeature, qpf_TurnableFeature);

static float largestMagnitude(const kbs_FloatArr& values) {
  float largest = 0;
  for (const float value : values) largest = std::max(largest, std::fabs(value));
  return largest;
}

// The tables, shifted so that the running sum at the end of a stage is its margin.
static kbs_FloatArr foldedActivations(const qpf_RectFeature& source) {
  kbs_FloatArr activations = source.actArr;
  float folded = 0;
  for (int32_t weak = 0; weak < source.cntArr.size(); ++weak) {
    if (!source.closesStage(weak)) continue;
    // Each weak classifier adds one bin to the sum, so a shift of all bins of the closing one
    // enters exactly once. Rejection thresholds of 2 and 3 give shifts of -2 and -1: a plain sum
    // of 5 after the second stage becomes 5 - 3 = 2.
    const float shift = -source.rejArr[weak] - folded;
    folded = -source.rejArr[weak];
    for (int32_t bin = 0; bin < source.tblSize; ++bin)
      activations[weak * source.tblSize + bin] += shift;
  }
  return activations;
}

class qpf_CompactRectFeature::Encoder {
 public:
  explicit Encoder(const qpf_RectFeature& source)
      : source_(source), activations_(foldedActivations(source)) {
    // What the weights must give up to fit into a word goes into the factor.
    constexpr float largestWeight = 31;
    // A largest weight of 62 halves all weights and doubles the factor, which leaves their product
    // as it was.
    if (const float largest = largestMagnitude(source.wgtArr); largest > largestWeight) {
      weightScale_ = largestWeight / largest;
      factorScale_ = largest / largestWeight;
    }
    // The largest activation becomes 32000, within the 32767 of a word. Tables of zeros keep the
    // scale of 1, avoiding a division by 0.
    if (const float largest = largestMagnitude(activations_); largest > 0)
      actScale_ = 32000 / largest;
  }

  float actScale() const { return actScale_; }

  // Weak classifiers behind the last threshold are dropped.
  kbs_ShortArr encode() {
    putRounded(factorScale_ * factorUnit);
    // Holds the place of the stage count, which is known only at the end.
    put(0);
    int32_t stages = 0;
    for (int32_t first = 0, last = 0; last < source_.cntArr.size(); ++last) {
      if (!source_.closesStage(last)) continue;
      // The count comes before its classifiers, so a stage is written when its last one is found:
      // if the first stage closes at index 2, this puts 3, then classifiers 0 to 2.
      put(last + 1 - first);
      while (first <= last) putWeakClassifier(first++);
      ++stages;
    }
    words_[STAGE_COUNT] = toWord(stages);
    return words_;
  }

 private:
  void put(int64_t value) { words_.append(toWord(value)); }
  void putRounded(float value) { put(krt_roundToInt32(value)); }

  void putWeakClassifier(int32_t weak) {
    put(source_.cntArr[weak]);
    // The source numbers its rectangles through all weak classifiers, so these must be encoded in
    // order and from the first.
    for (int32_t i = 0; i < source_.cntArr[weak]; ++i) putRect(nextRect_++);
    // Half a bin less makes the evaluation's shift round to the nearest bin.
    putRounded(weightUnit * source_.thrArr[weak] - weightUnit / 2);
    for (int32_t bin = 0; bin < source_.tblSize; ++bin)
      putRounded(actScale_ * activations_[weak * source_.tblSize + bin]);
  }

  // Turns corner indexes into coordinates on a grid one wider than the patch. For a patch width of
  // 24 the row has 25 points: corners 53, 59 and 153 give x = 3, y = 2, width 6 and height 100 /
  // 25 = 4.
  void putRect(int32_t rect) {
    const int64_t gridWidth = int64_t(source_.patchSize.width) + 1;
    const int16_t upperLeft = source_.idxArr[4 * rect];
    const int16_t upperRight = source_.idxArr[4 * rect + 1];
    const int16_t lowerLeft = source_.idxArr[4 * rect + 2];
    put(upperLeft % gridWidth);
    put(upperLeft / gridWidth);
    put(upperRight - upperLeft);
    put((lowerLeft - upperLeft) / gridWidth);
    putRounded(weightScale_ * source_.wgtArr[rect] * weightUnit);
  }

  const qpf_RectFeature& source_;
  const kbs_FloatArr activations_;
  float weightScale_ = 1;
  float factorScale_ = 1;
  float actScale_ = 1;
  int32_t nextRect_ = 0;
  kbs_ShortArr words_;
};

void qpf_CompactRectFeature::convert(const qpf_RectFeature& source) {
  Encoder encoder(source);
  patchSize = source.patchSize;
  tblSize = source.tblSize;
  data = source.cntArr.size() > 0 ? encoder.encode() : kbs_ShortArr();
  // Undoes the scale of the tables when the activity is returned.
  actAdjust = 1 / encoder.actScale();
  // Fatal too if the source has weak classifiers but none closes a stage, as the stage count is
  // then 0.
  checkModel();
}

kbs_Object& qpf_CompactRectFeature::copy(const kbs_Object& other) {
  const auto* source = kbs_maybe<qpf_RectFeature>(&other);
  if (!source) return kbs_ObjectImpl::copy(other);
  convert(*source);
  return *this;
}

// All integer sums and products wrap around at 32 bits.
float qpf_CompactRectFeature::integralActivity(const uint32_t* window, int32_t stride,
                                               float invDev) const {
  if (data.size() == 0) return 0;
  const auto factor = uint32_t(int16_t(krt_roundToInt32(float(data[FACTOR_SCALE]) * invDev)));
  const int16_t* word = data.data() + FIRST_STAGE;
  uint32_t sum = 0;
  uint32_t margins = 0;
  for (int32_t stage = 0; stage < data[STAGE_COUNT]; ++stage) {
    for (int32_t weak = *word++; weak > 0; --weak) {
      uint32_t response = 0;
      for (int32_t rects = *word++; rects > 0; --rects, word += RECT_WORDS) {
        const uint32_t* top = window + word[Y] * stride + word[X];
        const uint32_t* bottom = top + word[HEIGHT] * stride;
        // The sum of the pixels inside from the four corners of the integral image. Unsigned
        // differences stay right even if the image's own sums have wrapped around.
        const uint32_t pixels = top[0] - top[word[WIDTH]] - bottom[0] + bottom[word[WIDTH]];
        response += pixels * uint32_t(word[WEIGHT]);
      }
      // The shift rounds down, also below 0; bins outside the table then use its first or last
      // entry.
      const int32_t bin = int32_t(response * factor - uint32_t(*word++ * factorUnit)) >> binShift;
      // The sum runs on from stage to stage and must not be reset, because the tables are shifted
      // for a running sum.
      sum += uint32_t(word[std::clamp(bin, 0, tblSize - 1)]);
      word += tblSize;
    }
    // A margin of exactly 0 passes.
    if (int32_t(sum) < 0) return qpf_rejectedAt(stage);
    margins += sum;
  }
  // The mean margin of the stages, cut to an integer before scaling: 300 and 500 give 400.
  return float(int32_t(margins) / data[STAGE_COUNT]) * actAdjust;
}

// Fatal when the counts lead out of the data.
template <class Visit>
void qpf_CompactRectFeature::forEachRect(const Visit& visit) {
  // Starts at the stage count, which is read like the other counts.
  int64_t position = STAGE_COUNT;
  const auto take = [&](int64_t words) {
    position += words;
    // Checked before the pointer is formed. The position has 64 bits, so large counts cannot wrap
    // it back into the data.
    krt_require(position <= data.size());
    return &data[position - words];
  };
  const auto takeCount = [&] {
    const int32_t items = *take(1);
    krt_require(items >= 0);
    return items;
  };
  for (int32_t stages = takeCount(); stages > 0; --stages)
    for (int32_t weak = takeCount(); weak > 0; --weak) {
      for (int32_t rects = takeCount(); rects > 0; --rects) visit(take(RECT_WORDS));
      // Passes over the threshold and the table.
      take(1 + int64_t(tblSize));
    }
}

void qpf_CompactRectFeature::transform(Transform how) {
  forEachRect([&](int16_t* rect) {
    GridPoint near = transformed({rect[X], rect[Y]}, how);
    GridPoint far = transformed({rect[X] + rect[WIDTH], rect[Y] + rect[HEIGHT]}, how);
    // Each transform reverses one axis of the result.
    if (how == Transform::clockwise || how == Transform::leftRight)
      std::swap(near.x, far.x);
    else
      std::swap(near.y, far.y);
    rect[X] = toWord(near.x);
    rect[Y] = toWord(near.y);
    rect[WIDTH] = toWord(far.x - near.x);
    rect[HEIGHT] = toWord(far.y - near.y);
  });
  patchSize = transformedSize(how);
}

void qpf_CompactRectFeature::checkModel() {
  if (data.size() == 0) return;
  // The size is checked first, since the stage count is read from the data. The count later
  // divides the margins, and clamping a bin needs a table of at least one entry.
  krt_require(data.size() >= FIRST_STAGE && data[STAGE_COUNT] >= 1 && tblSize >= 1);
  // Takes both ends, so a negative length is covered too: a start of 20 and a length of 6 reach 26
  // and fail in a side of 24.
  const auto within = [](int32_t start, int32_t length, int32_t side) {
    return std::min(start, start + length) >= 0 && std::max(start, start + length) <= side;
  };
  forEachRect([&](const int16_t* rect) {
    krt_require(within(rect[X], rect[WIDTH], patchSize.width) &&
                within(rect[Y], rect[HEIGHT], patchSize.height));
  });
}

void qpf_CompactRectFeature::fields(kbs_FieldIo& io) {
  io.bareVersion(101);
  io("patch width =  ", patchSize.width);
  io("patch height = ", patchSize.height);
  io("tbl size =     ", tblSize);
  io("data =         ", data);
  io("act adjust =   ", actAdjust);
  if (io.reading()) checkModel();
}

static bool compactIfRectFeature(kbs_ObjectRef& feature) {
  const auto* source = kbs_maybe<qpf_RectFeature>(feature.object.get());
  if (!source) return false;
  // Replaces the object in this reference only; other holders keep the original feature.
  feature.object = krt_new<qpf_CompactRectFeature>(*source);
  return true;
}

bool qpf_compactElements(kbs_ObjectArr& features) {
  bool changed = false;
  // With |= the call is made for each element; a short-circuiting || would stop converting after
  // the first change.
  for (kbs_ObjectRef& feature : features) changed |= compactIfRectFeature(feature);
  return changed;
}

bool qpf_compactHeld(kbs_ObjectRef& features) {
  if (!features || features.object->isKindOf(qpf_CompactRectFeature::descriptor())) return false;
  if (compactIfRectFeature(features)) return true;
  // A new array, since others may share the old one.
  const auto array = krt_new<kbs_ObjectArr>();
  // The elements themselves are shared, and the new array stays in place even if none of them is
  // converted and the result is false.
  array->assign(features.as<kbs_ObjectArr>(), kbs_SHARE);
  features.object = array;
  return qpf_compactElements(*array);
}

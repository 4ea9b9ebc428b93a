/*
 * Turns elements of a feature vector into small codes and packs them into a template. An optional
 * map changes the vector first; then each code takes one element, chosen by index, and counts how
 * many of its own run of thresholds that element reaches.
 */
#include "cue/quantised/quantizer.h"

#include "cue/quantised/quantised_cue.h"
#include "kernel/runtime/object_class.h"
#include "tensor/vector_map.h"

KBS_CLASS(qqc_Quantizer, kbs_Object);

// There are 2^bits - 1 thresholds, in ascending order.
static uint32_t countReached(const float* thresholds, int32_t bits, float x) {
  int32_t code = int32_t((1u << bits) - 1);
  // A halving search: with two bits, thresholds 1, 2, 3 and x = 2.5, the code starts at 3, stays
  // there as 2 is reached, then drops to 2 as 3 is not. A value equal to a threshold reaches it.
  for (int32_t step = 1 << (bits - 1); step > 0; step /= 2)
    if (thresholds[code - step] > x) code -= step;
  return uint32_t(code);
}

void qqc_Quantizer::quantize(const kts_FloatVec& in, qqc_Cue& out) const {
  krt_require(qtmExp >= 1 && qtmExp <= 31);
  const kts_FloatVec* values = &in;
  if (const auto* map = vecMap.asOptional<kts_VectorMap>()) {
    map->map(in, mapped_);
    values = &mapped_;
  }
  const int32_t codes = idxArr.size();
  out.bits = qtmExp;
  out.packSize = 32 / qtmExp;
  out.setSize(codes);
  if (values->size() == 0) return;

  const int64_t levels = (int64_t(1) << qtmExp) - 1;
  krt_require(levels * codes <= thrArr.size());
  for (int32_t i = 0; i < codes; ++i) {
    krt_require(idxArr[i] >= 0 && idxArr[i] < values->size());
    const uint32_t code = countReached(thrArr.data() + i * levels, qtmExp, (*values)[idxArr[i]]);
    int32_t& word = out.data[i / out.packSize];
    // Code 10 of four bits goes to bits 8 to 11 of word 1. The OR relies on setSize having cleared
    // the words.
    word = int32_t(uint32_t(word) | code << (i % out.packSize * qtmExp));
  }
}

bool qqc_Quantizer::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

void qqc_Quantizer::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("vec map = ", vecMap);
  io("qtm exp = ", qtmExp);
  io("idx arr = ", idxArr);
  io("thr arr = ", thrArr);
}

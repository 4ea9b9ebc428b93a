#include "cue/bits/bit_cue.h"

#include "cue/bits/bit_distance.h"
#include "kernel/basic/float_arr.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfh_BitCue, kvc_Cue);

kbs_Object& qfh_BitCue::copy(const kbs_Object& other) {
  const auto* values = kbs_maybe<kbs_FloatArr>(&other);
  if (!values) return kbs_ObjectImpl::copy(other);
  binarize(*values);
  return *this;
}

void qfh_BitCue::binarize(const kbs_FloatArr& values) {
  size = values.size();
  bitArr.setSize(qfh_wordsForBits(size));
  bitArr.fill(0);
  for (int32_t i = 0; i < size; ++i) bitArr[i >> 5] |= int32_t(values[i] > 0) << (i & 31);
}

float qfh_BitCue::similarity(const kvc_Cue& otherCue) const {
  const auto& other = kbs_as<qfh_BitCue>(otherCue);
  const int32_t bits = std::min(size, other.size);
  krt_require(qfh_wordsForBits(bits) <= std::min(bitArr.size(), other.bitArr.size()));
  return qfh_bitSimilarity(kbs_words(bitArr), kbs_words(other.bitArr), bits);
}

void qfh_BitCue::clear() {
  bitArr.clear();
  size = 0;
}

void qfh_BitCue::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("size =    ", size);
  io("bit arr = ", bitArr);
}

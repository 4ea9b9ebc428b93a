#include "cue/compact/compact_cue.h"

#include <cstring>

#include "cue/compact/compact_form.h"
#include "cue/float_cue.h"
#include "cue/logistic.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"
#include "tensor/packed_codes.h"

KBS_CLASS(kvc_CompactCue, kvc_Cue);

void kvc_CompactCue::set(const kvc_FloatCue& source, int32_t codeBits) {
  krt_require(source.vec.size() <= 4096);
  invNorm = kts_packValues(source.vec, codeBits, data);
  format = source.formatId();
  fermiCenter = source.fermiCenter;
  fermiFactor = source.fermiFactor;
  size = source.vec.size();
  bits = codeBits;
}

// The codes of a cue that may come from a stream, whose fields need not agree.
static kvc_PackedCodes checkedCodes(const kvc_CompactCue& cue) {
  krt_require(cue.size >= 0 && cue.bits >= 2 && cue.bits <= 16 &&
              int64_t(cue.size) * cue.bits <= int64_t(cue.data.size()) * 16);
  return {cue.data.data(), cue.data.size(), cue.size, cue.bits};
}

float kvc_CompactCue::rawSimilarity(const kvc_CompactCue& other) const {
  krt_require(other.format == format && other.size == size);
  const int64_t product = kvc_packedProduct(checkedCodes(*this), checkedCodes(other));
  return float(product) * invNorm * other.invNorm * 4096;
}

float kvc_CompactCue::similarity(const kvc_Cue& otherCue) const {
  const auto& other = kbs_as<kvc_CompactCue>(otherCue);
  return kvc_fermiScore(rawSimilarity(other), fermiCenter, other.fermiCenter, fermiFactor,
                        other.fermiFactor);
}

int32_t kvc_CompactCue::memSize() const {
  krt_require(int64_t(size) * bits <= int64_t(data.size()) * 16);
  const int64_t words = int64_t(size) * bits / 32 + kvc_CompactForm::headerWords + 1;
  krt_require(words >= kvc_CompactForm::headerWords && words <= INT32_MAX / 4);
  return int32_t(words);
}

// 32 fraction bits cannot hold 1 or more, so such a factor saturates. It reads back as 1.
static uint32_t storedInvNorm(float invNorm) {
  const float scaled = invNorm * 0x1p32f;
  if (!(scaled > 0)) return 0;
  return scaled < 0x1p32f ? uint32_t(scaled) : UINT32_MAX;
}

// To 16.16 fixed point. Large values saturate instead of turning negative, and NaN becomes 0.
static uint32_t storedFixed(float value) {
  const float scaled = value * 0x1p16f;
  if (scaled >= 0x1p31f) return INT32_MAX;
  return scaled == scaled ? uint32_t(krt_toInt32(scaled)) : 0;
}

int32_t kvc_CompactCue::memWrite(uint32_t* buffer, int32_t maxWords) const {
  const int32_t words = memSize();
  krt_require(words <= maxWords);
  std::memset(buffer, 0, size_t(words) * 4);
  buffer[0] = uint32_t(words) * 4;
  buffer[1] = descriptor().id;
  buffer[3] = uint32_t(format);
  buffer[4] = storedFixed(fermiCenter);
  buffer[5] = storedFixed(fermiFactor);
  buffer[6] = storedInvNorm(invNorm);
  buffer[7] = uint32_t(size);
  buffer[8] = uint32_t(bits);
  constexpr int32_t header = kvc_CompactForm::headerWords;
  const int64_t room = 2 * int64_t(words - header);
  const int64_t used = std::min<int64_t>(room, data.size());
  if (used > 0) std::memcpy(buffer + header, data.data(), size_t(used) * 2);
  kvc_sealTemplate(buffer, words, 9);
  return words;
}

int32_t kvc_CompactCue::memRead(const uint32_t* buffer, int32_t words) {
  const kvc_CompactForm form(buffer, words);
  form.requireIntact(descriptor().id);
  krt_require(form[2] == 0);
  format = form.formatId();
  fermiCenter = form.fermiCenter();
  fermiFactor = form.fermiFactor();
  invNorm = form.invNorm();
  size = form.size();
  bits = form.bits();
  data.setSize(int32_t(2 * (int64_t(size) * bits / 32 + 1)));
  data.fill(0);
  const int64_t given = 2 * int64_t(form.words() - kvc_CompactForm::headerWords);
  const int64_t used = std::min<int64_t>(given, data.size());
  if (used > 0) std::memcpy(data.data(), form.from(kvc_CompactForm::headerWords), size_t(used) * 2);
  return form.words();
}

void kvc_CompactCue::fields(kbs_FieldIo& io) {
  io.bareVersion(102);
  io("format id = ", format);
  io("fermi center = ", fermiCenter);
  io("fermi factor = ", fermiFactor);
  io("size =     ", size);
  io("bits =     ", bits);
  io("inv norm = ", invNorm);
  io("data arr = ", data);
}

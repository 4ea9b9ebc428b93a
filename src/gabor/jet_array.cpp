/*
 * Keeps many jets in one flat table, where jet i starts at i * cueLength_. The bank fixes the row
 * length, so it must be set before rows are written or lent. `element` points one shared jet at a
 * row; whatever replaces the table therefore clears that jet first, or it would still refer to the
 * old memory.
 */
#include "gabor/jet_array.h"

#include <algorithm>

#include "cue/trafo.h"
#include "gabor/new_trafo.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhHomCueArr, kvc_CueCollection);
KBS_CLASS(kgc_AbsHomCueArr, kvc_CueCollection);

// The size of a table, or fatal when it would be too large.
template <class Coeff>
static int32_t tableSize(int32_t cues, int32_t length) {
  // 64 bits hold the product until it is checked: 70000 cues of 70000 coefficients would overflow
  // an int32_t. The limit keeps the table's size in bytes within that range, too.
  const int64_t size = int64_t(cues) * length;
  krt_require(cues >= 0 && size <= int64_t(INT32_MAX / sizeof(Coeff)));
  return int32_t(size);
}

// Two references from one array are the same object: after `element(0)` and `element(1)` both show
// row 1.
template <class Self, class Jet>
const Jet& kgc_JetArray<Self, Jet>::element(int32_t i) const {
  elementCue_.coeffArr.lend(const_cast<Coeff*>(row(i)), cueLength_);
  return elementCue_;
}

template <class Self, class Jet>
void kgc_JetArray<Self, Jet>::setSize(int32_t count, const kgc_GaborParam& bank) {
  const int32_t size = tableSize<Coeff>(count, bank.kernelCount());
  elementCue_.coeffArr.clear();  // here and below: drops its view of the old table
  elementCue_.bank = bank;
  cueCount_ = count;
  cueLength_ = bank.kernelCount();
  table_.setSize(size);
}

// A longer jet is cut to the row length. Its bank is not compared with the array's.
template <class Self, class Jet>
void kgc_JetArray<Self, Jet>::setCue(int32_t i, const Jet& jet) {
  krt_require(jet.size() >= cueLength_);
  std::copy_n(jet.coeffArr.data(), cueLength_, row(i));
}

// The row length stays as it is, so a bank must have been set before, for instance by `setSize(0,
// bank)`.
template <class Self, class Jet>
void kgc_JetArray<Self, Jet>::setData(int32_t count, Coeff* rows) {
  const int32_t size = tableSize<Coeff>(count, cueLength_);
  elementCue_.coeffArr.clear();
  cueCount_ = count;
  table_.lend(rows, size);
}

template <class Self, class Jet>
void kgc_JetArray<Self, Jet>::arrayFields(kbs_FieldIo& io) {
  io.version(100);
  if (io.reading()) elementCue_.coeffArr.clear();
  io("gabor param = ", elementCue_.bank);
  io.exactLabel("number of cues = ");
  io.value(cueCount_);
  io.lineEnd();
  krt_require(cueCount_ >= 0);
  cueLength_ = elementCue_.bank.kernelCount();
  // Empty jets take no room in a file, so their number is capped: comparisons would loop over them.
  krt_require(cueLength_ > 0 || cueCount_ <= UINT16_MAX);
  io.label("cue data:");
  io.lineEnd();
  io.value(table_);
  io.lineEnd();
}

krt_TmplPtr<kvc_Trafo> kgc_APhHomCueArr::newTrafo(kvc_TrafoKind kind) const {
  return kgc_newTrafo(kgc_APhCue::descriptor(), bank(), kind);
}

// This zeroes the row length although the bank stays, so `setSize` must come before the next
// `setData`.
void kgc_APhHomCueArr::clear() {
  elementCue_.coeffArr.clear();
  table_.clear();
  cueCount_ = cueLength_ = 0;
}

kbs_Object& kgc_AbsHomCueArr::copy(const kbs_Object& other) {
  const kgc_APhHomCueArr* jets = kbs_maybe<kgc_APhHomCueArr>(&other);
  if (!jets) return kgc_JetArray::copy(other);
  setSize(jets->size(), jets->bank());
  for (int32_t i = 0; i < size() && cueLength() > 0; ++i) {
    const kbs_AbsPhase* in = jets->row(i);
    float* out = row(i);
    for (int32_t j = 0; j < cueLength(); ++j) out[j] = in[j].abs;
  }
  return *this;
}

// The descriptor is that of the single jet, not of the array.
krt_TmplPtr<kvc_Trafo> kgc_AbsHomCueArr::newTrafo(kvc_TrafoKind kind) const {
  return kgc_newTrafo(kgc_AbsCue::descriptor(), bank(), kind);
}

template class kgc_JetArray<kgc_APhHomCueArr, kgc_APhCue>;
template class kgc_JetArray<kgc_AbsHomCueArr, kgc_AbsCue>;

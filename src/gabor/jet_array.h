// The jets of one picture, such as one for each landmark of a face, in one table over one bank.
#pragma once

#include "cue/cue_collection.h"
#include "gabor/jet.h"

template <class Self, class Element>
class kgc_JetArray : public kbs_ObjectImpl<Self, kvc_CueCollection> {
 public:
  using Jet = Element;
  using Coeff = typename Jet::Coeff;

  const kgc_GaborParam& bank() const { return elementCue_.bank; }
  int32_t cueLength() const { return cueLength_; }  // coefficients of a jet
  int32_t size() const override { return cueCount_; }

  // The returned jet is a view into the table, valid until the next call or the next change of the
  // array. Loops over many jets should use `row`.
  const Jet& element(int32_t i) const override;
  const Coeff* row(int32_t i) const { return table_.data() + offsetOf(i); }
  Coeff* row(int32_t i) { return table_.data() + offsetOf(i); }

  void setSize(int32_t count, const kgc_GaborParam& bank);  // the caller fills the jets
  void setCue(int32_t i, const Jet& jet);                   // needs a value for each kernel

  // Makes the array a view of `count` jets at `rows`, which the caller keeps alive.
  void setData(int32_t count, Coeff* rows);

 protected:
  void arrayFields(kbs_FieldIo& io);
  int64_t offsetOf(int32_t i) const {
    const int64_t offset = int64_t(i) * cueLength_;
    krt_require(i >= 0 && i < cueCount_ && offset + cueLength_ <= table_.size());
    return offset;
  }

  decltype(Jet::coeffArr) table_;  // jet after jet; a file may give it another size
  mutable Jet elementCue_;         // what `element` returns; also holds the bank
  int32_t cueCount_ = 0;
  int32_t cueLength_ = 0;
};

class kgc_APhHomCueArr : public kgc_JetArray<kgc_APhHomCueArr, kgc_APhCue> {
 public:
  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;
  void clear() override;  // no jets; the bank stays
  void fields(kbs_FieldIo& io) { arrayFields(io); }
};

class kgc_AbsHomCueArr : public kgc_JetArray<kgc_AbsHomCueArr, kgc_AbsCue> {
 public:
  kbs_Object& copy(const kbs_Object& other) override;  // from a jet array of either kind
  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;
  void fields(kbs_FieldIo& io) { arrayFields(io); }
};

extern template class kgc_JetArray<kgc_APhHomCueArr, kgc_APhCue>;
extern template class kgc_JetArray<kgc_AbsHomCueArr, kgc_AbsCue>;

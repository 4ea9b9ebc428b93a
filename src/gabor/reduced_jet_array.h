// The smallest template of a set of jets: the upper bits of a compact array, packed without gaps.
// The number of bits kept is set by reading or by assignment.
#pragma once

#include "cue/cue_collection.h"
#include "gabor/packed_jets.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/number_arrs.h"

class kgc_APhCompactCueArr;
class kgc_APhHomCueArr;

class kgc_APhReducedCueArr : public kbs_ObjectImpl<kgc_APhReducedCueArr, kvc_CueCollection> {
 public:
  // From a jet array with phases, or a compact one: packed with the bits that this one has.
  kbs_Object& copy(const kbs_Object& other) override;
  void pack(const kgc_APhCompactCueArr& jets);
  void pack(const kgc_APhHomCueArr& jets);

  void unpack(kbs_ShortArr& values) const;

  int32_t size() const override { return cues_; }
  const kvc_Cue& element(int32_t i) const override;  // fatal
  kgc_PackedJets packed() const;

  int32_t memSize() const override;
  int32_t memWrite(uint32_t* buffer, int32_t maxWords) const override;
  int32_t memRead(const uint32_t* buffer, int32_t words) override;
  void fields(kbs_FieldIo& io);

 private:
  void setLayout(const kgc_PackedJets& jets);

  int16_t absBits_ = 14;
  int16_t phsBits_ = 16;
  int16_t levels_ = 0;
  int16_t directions_ = 0;
  float maximum_ = 0;
  float factor_ = 0;
  float sigma_ = 0;
  float precision_ = 0;
  int32_t cues_ = 0;
  kbs_IntArr data_;
};

// A float vector quantised to a few bits per value: the stored form of templates. Two of them are
// compared by their dot product, taken on the packed values.
#pragma once

#include "kernel/basic/number_arrs.h"

class kts_FloatVec;

class kts_CompactVec : public kbs_ObjectImpl<kts_CompactVec, kbs_Object> {
 public:
  kts_CompactVec() = default;
  kts_CompactVec(const kts_FloatVec& values, int32_t bits);  // 2 to 16 bits, else fatal

  int32_t size() const { return size_; }
  int32_t bits() const { return bits_; }
  // Value i of the vector is its stored number, moved to the top of 16 bits, times this.
  float bwdFactor() const { return bwdFactor_; }
  const kbs_ShortArr& dataArr() const { return dataArr_; }

  void toFloatVec(kts_FloatVec& out) const;
  float dot(const kts_CompactVec& other) const;  // equal sizes, else fatal; any widths
  float dot(const float* x) const;               // with size() values

  kbs_Object& copy(const kbs_Object& other) override;  // quantises a float vector to bits()
  bool operator==(const kbs_Object& other) const override;
  void clear() override;
  void fields(kbs_FieldIo& io);

 private:
  void quantise(const kts_FloatVec& values);

  int32_t size_ = 0;
  int32_t bits_ = 8;
  float bwdFactor_ = 0;
  // Value i takes the bits from bits_ * i on, counted from the lowest bit of the first word.
  kbs_ShortArr dataArr_;
};

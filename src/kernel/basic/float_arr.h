// Arrays of floats: scores, weights, feature values.
#pragma once

#include "kernel/basic/heap_sort.h"
#include "kernel/basic/value_arr.h"

class kbs_ComplexArr;
class kbs_DoubleArr;
class kbs_IntArr;

class kbs_FloatArr : public kbs_ValueArr<kbs_FloatArr, float> {
 public:
  kbs_FloatArr() = default;
  explicit kbs_FloatArr(int32_t size) : kbs_ValueArr(size) {}
  explicit kbs_FloatArr(const kbs_Object& other);  // fatal unless it is a float array

  kbs_FloatArr& operator=(const kbs_DoubleArr& other);
  void setAbs(const kbs_ComplexArr& other);
  void setReal(const kbs_ComplexArr& other);

  bool approxEqual(const kbs_FloatArr& other) const;
  int32_t countGreater(float value) const;

  // Become a sorted copy of the source, which may be this array. The indexed form tells where
  // each element came from.
  kbs_FloatArr& sort(const kbs_FloatArr& source, kbs_SortOrder order);
  kbs_IntArr sortIndexed(const kbs_FloatArr& source, kbs_SortOrder order);

  int32_t maxIndex() const;  // the first largest
  float min() const;         // 0 for an empty array, as max and quantile
  float max() const;
  float sum() const;  // added up in double
  float mean() const;
  float quantile(float q) const;  // the element at ceil((size - 1) * q) of the sorted array
};

class kbs_FloatArrArr : public kbs_ValueArr<kbs_FloatArrArr, kbs_FloatArr> {
 public:
  ksm_OutStream& write(ksm_OutStream& out) const override;  // text: one row a line
};

class kbs_FloatArrArrArr : public kbs_ValueArr<kbs_FloatArrArrArr, kbs_FloatArrArr> {};

// Arrays of integers: ids, indices, selections.
#pragma once

#include "kernel/basic/heap_sort.h"
#include "kernel/basic/value_arr.h"

class kbs_IntArr : public kbs_ValueArr<kbs_IntArr, int32_t> {
 public:
  kbs_IntArr() = default;
  explicit kbs_IntArr(int32_t size) : kbs_ValueArr(size) {}

  kbs_Object& copy(const kbs_Object& other) override;  // converts the other numeric arrays
  bool operator==(const kbs_Object& other) const override;
  bool operator==(const kbs_IntArr& other) const;

  void setIndexSequence(kbs_SortOrder order);  // 0, 1, ..., size - 1, or backwards
  void setRange(int32_t from, int32_t to);

  int32_t count(int32_t value) const;
  int32_t countLess(int32_t value) const;
  kbs_IntArr indicesGreater(int32_t value) const;
  kbs_IntArr indicesLess(int32_t value) const;
  kbs_IntArr indicesNotLess(int32_t value) const;
  int32_t indexOf(int32_t value) const;  // the size when there is none
  bool contains(int32_t value) const { return indexOf(value) < size(); }

  // Become a part of the source, which may be this array.
  kbs_IntArr& select(const kbs_IntArr& source, const kbs_IntArr& indices);
  kbs_IntArr& subArray(const kbs_IntArr& source, int32_t start, int32_t count);

  // As in kbs_FloatArr.
  kbs_IntArr& sort(const kbs_IntArr& source, kbs_SortOrder order);
  kbs_IntArr sortIndexed(const kbs_IntArr& source, kbs_SortOrder order);
  void sortAscending();

  kbs_IntArr intersection(const kbs_IntArr& other) const;  // this array's elements, in its order
  void replace(int32_t from, int32_t to);
  int32_t minIndex() const;
  int32_t maxIndex() const;
  int32_t max() const;
  int32_t sum() const;  // wraps
};

class kbs_Int64Arr : public kbs_ValueArr<kbs_Int64Arr, int64_t> {
 public:
  kbs_Object& copy(const kbs_Object& other) override;
  bool operator==(const kbs_Object& other) const override;
};

// The position of the last element equal to the value, else where it belongs. The array is sorted
// either way; the second form reads it in the order of the indices.
int32_t kbs_searchSorted(int32_t value, const kbs_IntArr& array);
int32_t kbs_searchSorted(int32_t value, const kbs_IntArr& array, const kbs_IntArr& order);

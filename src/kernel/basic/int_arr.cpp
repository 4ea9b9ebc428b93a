#include "kernel/basic/int_arr.h"

#include "kernel/basic/float_arr.h"
#include "kernel/basic/heap_sort.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/basic/sorted_position.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kbs_IntArr, kbs_Object);
KBS_CLASS(kbs_Int64Arr, kbs_Object);

namespace {

template <class Condition>
kbs_IntArr indicesWhere(const kbs_IntArr& array, const Condition& condition) {
  kbs_IntArr indices(int32_t(std::count_if(array.begin(), array.end(), condition)));
  int32_t next = 0;
  for (int32_t i = 0; i < array.size(); ++i)
    if (condition(array[i])) indices[next++] = i;
  return indices;
}

template <class Element>
int32_t searchSorted(int32_t value, int32_t n, const Element& element) {
  const bool descending = n > 0 && element(n - 1) < element(0);
  return kbs_sortedPosition(n, [&](int32_t i) {
    const int32_t at = element(i);
    return at == value ? 0 : (at < value) != descending ? -1 : 1;
  });
}

}  // namespace

kbs_Object& kbs_IntArr::copy(const kbs_Object& other) {
  if (const auto* ints = kbs_maybe<kbs_IntArr>(&other))
    *this = *ints;
  else if (const auto* floats = kbs_maybe<kbs_FloatArr>(&other))
    convertFrom(*floats, [](float v) { return krt_toInt32(v); });
  else if (const auto* bytes = kbs_maybe<kbs_ByteArr>(&other))
    convertFrom(*bytes, [](uint8_t v) { return int32_t(v); });
  else if (const auto* doubles = kbs_maybe<kbs_DoubleArr>(&other))
    convertFrom(*doubles, [](double v) { return krt_toInt32(v); });
  else if (const auto* complexes = kbs_maybe<kbs_ComplexArr>(&other))
    convertFrom(*complexes, [](const kbs_Complex& v) { return krt_toInt32(v.abs()); });
  else
    convertFrom(kbs_as<kbs_AbsPhaseArr>(other),
                [](const kbs_AbsPhase& v) { return krt_toInt32(v.abs); });
  return *this;
}

bool kbs_IntArr::operator==(const kbs_Object& other) const {
  const auto* ints = kbs_maybe<kbs_IntArr>(&other);
  return ints && *this == *ints;
}

bool kbs_IntArr::operator==(const kbs_IntArr& other) const {
  return std::equal(begin(), end(), other.begin(), other.end());
}

void kbs_IntArr::setIndexSequence(kbs_SortOrder order) {
  for (int32_t i = 0; i < size(); ++i) {
    if (order == kbs_ASCENDING) (*this)[i] = i;
    if (order == kbs_DESCENDING) (*this)[i] = size() - 1 - i;
  }
}

void kbs_IntArr::setRange(int32_t from, int32_t to) {
  const int64_t steps = std::abs(int64_t(to) - from) + 1;
  krt_require(steps <= INT32_MAX);
  setSize(int32_t(steps));
  const int32_t step = to >= from ? 1 : -1;
  for (int32_t i = 0; i < size(); ++i) (*this)[i] = from + i * step;
}

int32_t kbs_IntArr::count(int32_t value) const {
  return int32_t(std::count(begin(), end(), value));
}

int32_t kbs_IntArr::countLess(int32_t value) const {
  return int32_t(std::count_if(begin(), end(), [=](int32_t v) { return v < value; }));
}

kbs_IntArr kbs_IntArr::indicesGreater(int32_t value) const {
  return indicesWhere(*this, [=](int32_t v) { return v > value; });
}

kbs_IntArr kbs_IntArr::indicesLess(int32_t value) const {
  return indicesWhere(*this, [=](int32_t v) { return v < value; });
}

kbs_IntArr kbs_IntArr::indicesNotLess(int32_t value) const {
  return indicesWhere(*this, [=](int32_t v) { return v >= value; });
}

int32_t kbs_IntArr::indexOf(int32_t value) const {
  return int32_t(std::find(begin(), end(), value) - begin());
}

kbs_IntArr& kbs_IntArr::select(const kbs_IntArr& source, const kbs_IntArr& indices) {
  if (this == &source || this == &indices) {
    kbs_IntArr result;
    return *this = result.select(source, indices);
  }
  convertFrom(indices, [&](int32_t i) {
    krt_require(i >= 0 && i < source.size());
    return source[i];
  });
  return *this;
}

kbs_IntArr& kbs_IntArr::subArray(const kbs_IntArr& source, int32_t start, int32_t count) {
  start = std::max(start, 0);
  const int32_t n = std::min(std::max(source.size() - start, 0), std::max(count, 0));
  if (this == &source) {
    std::copy(begin() + std::min(start, size()), begin() + std::min(start, size()) + n, begin());
    resize(n);
  } else {
    setSize(n);
    std::copy_n(source.begin() + std::min(start, source.size()), n, begin());
  }
  return *this;
}

kbs_IntArr& kbs_IntArr::sort(const kbs_IntArr& source, kbs_SortOrder order) {
  *this = source;
  kbs_heapSort(data(), size(), order);
  return *this;
}

kbs_IntArr kbs_IntArr::sortIndexed(const kbs_IntArr& source, kbs_SortOrder order) {
  *this = source;
  kbs_IntArr indices(size());
  indices.setIndexSequence(kbs_ASCENDING);
  kbs_heapSort(data(), size(), order, indices.data());
  return indices;
}

void kbs_IntArr::sortAscending() { kbs_heapSort(data(), size(), kbs_ASCENDING); }

kbs_IntArr kbs_IntArr::intersection(const kbs_IntArr& other) const {
  kbs_IntArr sorted;
  sorted.sort(other, kbs_ASCENDING);
  kbs_IntArr common(size());
  int32_t found = 0;
  for (const int32_t value : *this) {
    const int32_t at = kbs_searchSorted(value, sorted);
    if (at < sorted.size() && sorted[at] == value) common[found++] = value;
  }
  common.resize(found);
  return common;
}

void kbs_IntArr::replace(int32_t from, int32_t to) { std::replace(begin(), end(), from, to); }

int32_t kbs_IntArr::minIndex() const {
  return size() < 2 ? 0 : int32_t(std::min_element(begin(), end()) - begin());
}

int32_t kbs_IntArr::maxIndex() const {
  return size() < 2 ? 0 : int32_t(std::max_element(begin(), end()) - begin());
}

int32_t kbs_IntArr::max() const { return size() > 0 ? (*this)[maxIndex()] : 0; }

int32_t kbs_IntArr::sum() const {
  uint32_t sum = 0;
  for (const int32_t value : *this) sum += uint32_t(value);
  return int32_t(sum);
}

kbs_Object& kbs_Int64Arr::copy(const kbs_Object& other) {
  if (const auto* wide = kbs_maybe<kbs_Int64Arr>(&other))
    *this = *wide;
  else
    convertFrom(kbs_as<kbs_IntArr>(other), [](int32_t v) { return int64_t(v); });
  return *this;
}

bool kbs_Int64Arr::operator==(const kbs_Object& other) const {
  const auto* wide = kbs_maybe<kbs_Int64Arr>(&other);
  return wide && std::equal(begin(), end(), wide->begin(), wide->end());
}

int32_t kbs_searchSorted(int32_t value, const kbs_IntArr& array) {
  return searchSorted(value, array.size(), [&](int32_t i) { return array[i]; });
}

int32_t kbs_searchSorted(int32_t value, const kbs_IntArr& array, const kbs_IntArr& order) {
  return searchSorted(value, array.size(), [&](int32_t i) { return array[order[i]]; });
}

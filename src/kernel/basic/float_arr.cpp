#include "kernel/basic/float_arr.h"

#include "kernel/basic/heap_sort.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/near.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kbs_FloatArr, kbs_Object);
KBS_CLASS(kbs_FloatArrArr, kbs_Object);
KBS_CLASS(kbs_FloatArrArrArr, kbs_Object);

kbs_FloatArr::kbs_FloatArr(const kbs_Object& other) : kbs_FloatArr(kbs_as<kbs_FloatArr>(other)) {}

kbs_FloatArr& kbs_FloatArr::operator=(const kbs_DoubleArr& other) {
  convertFrom(other, [](double v) { return float(v); });
  return *this;
}

void kbs_FloatArr::setAbs(const kbs_ComplexArr& other) {
  convertFrom(other, [](const kbs_Complex& v) { return v.abs(); });
}

void kbs_FloatArr::setReal(const kbs_ComplexArr& other) {
  convertFrom(other, [](const kbs_Complex& v) { return v.re; });
}

bool kbs_FloatArr::approxEqual(const kbs_FloatArr& other) const {
  return kts_allNear(*this, other);
}

int32_t kbs_FloatArr::countGreater(float value) const {
  return int32_t(std::count_if(begin(), end(), [=](float v) { return v > value; }));
}

kbs_FloatArr& kbs_FloatArr::sort(const kbs_FloatArr& source, kbs_SortOrder order) {
  *this = source;
  kbs_heapSort(data(), size(), order);
  return *this;
}

kbs_IntArr kbs_FloatArr::sortIndexed(const kbs_FloatArr& source, kbs_SortOrder order) {
  *this = source;
  kbs_IntArr indices(size());
  indices.setIndexSequence(kbs_ASCENDING);
  kbs_heapSort(data(), size(), order, indices.data());
  return indices;
}

int32_t kbs_FloatArr::maxIndex() const {
  int32_t best = 0;
  for (int32_t i = 1; i < size(); ++i)
    if ((*this)[i] > (*this)[best]) best = i;
  return best;
}

float kbs_FloatArr::min() const {
  float best = size() > 0 ? (*this)[0] : 0;
  for (float v : *this) best = best < v ? best : v;
  return best;
}

float kbs_FloatArr::max() const {
  float best = size() > 0 ? (*this)[0] : 0;
  for (float v : *this) best = best > v ? best : v;
  return best;
}

float kbs_FloatArr::sum() const {
  double sum = size() > 0 ? (*this)[0] : 0;
  for (int32_t i = 1; i < size(); ++i) sum += (*this)[i];
  return float(sum);
}

float kbs_FloatArr::mean() const { return sum() / float(size()); }

float kbs_FloatArr::quantile(float q) const {
  if (size() == 0) return 0;
  kbs_FloatArr sorted;
  sorted.sort(*this, kbs_ASCENDING);
  const float index = std::ceil(float(size() - 1) * q);
  return sorted[index > 0 ? std::min(int32_t(std::min(index, 2e9f)), size() - 1) : 0];
}

ksm_OutStream& kbs_FloatArrArr::write(ksm_OutStream& out) const {
  if (!out.isText()) return kbs_ValueArr::write(out);
  kbs_Object::write(out);
  out.writeText("size = ");
  out.writeI32(size());
  out.writeText(" (\n");
  for (int32_t i = 0; i < size(); ++i) {
    if (i > 0) out.writeText(", \n");
    (*this)[i].write(out);
  }
  out.writeText(" )");
  return out;
}

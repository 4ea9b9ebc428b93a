// Functions that give a number: classifiers, kernels, score curves.
#pragma once

#include "kernel/runtime/object_impl.h"

class kts_FloatVec;

class kts_ScalarMap : public kbs_ObjectImpl<kts_ScalarMap, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any scalar map

  kts_ScalarMap& assign(const kts_ScalarMap& other) {  // the copy of the actual class
    copy(other);
    return *this;
  }
  virtual float map(const kts_FloatVec& x) const = 0;
};

class kts_ScalarRelation : public kbs_ObjectImpl<kts_ScalarRelation, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any scalar relation

  kts_ScalarRelation& assign(const kts_ScalarRelation& other) {
    copy(other);
    return *this;
  }
  virtual bool isLinear() const { return false; }  // true only for the plain dot product
  virtual float relation(const kts_FloatVec& x, const kts_FloatVec& y) const = 0;
  virtual float selfRelation(const kts_FloatVec& x) const { return relation(x, x); }
  // out[i] = relation(x, ys[i]), for those who have many vectors: a kernel may do them together.
  virtual void relations(const kts_FloatVec& x, const kts_FloatVec* ys, int32_t count,
                         float* out) const;
};

class kts_ScalarOperator : public kbs_ObjectImpl<kts_ScalarOperator, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any scalar operator

  kts_ScalarOperator& assign(const kts_ScalarOperator& other) {
    copy(other);
    return *this;
  }
  virtual float map(float x) const = 0;
};

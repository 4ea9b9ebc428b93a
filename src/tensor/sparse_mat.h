// Projections whose rows are mostly zero at both ends: each row keeps the values between and the
// input index where they begin.
#pragma once

#include "kernel/basic/int_arr.h"
#include "tensor/float_vec_arr.h"
#include "tensor/matrix_alt.h"

class kts_FloatAlt;
class kts_FloatMat;

class kts_SparseMat : public kbs_ObjectImpl<kts_SparseMat, kts_VectorMap> {
 public:
  int32_t width = 0;  // of the input
  int32_t height = 0;
  kts_FloatVecArr vecArr;
  kbs_IntArr offsArr;

  void init(int32_t width, int32_t height);  // with empty rows
  void expand(kts_FloatMat& target) const;

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;  // `in` as long as the width

  // From a dense matrix: drops leading and trailing values below 1e-5 of their row's root mean
  // square.
  kbs_Object& copy(const kbs_Object& other) override;
  void clear() override { init(0, 0); }
  void fields(kbs_FieldIo& io);

 private:
  void requireFit() const;
};

class kts_SparseAlt : public kts_MatrixAlt<kts_SparseAlt, kts_SparseMat> {
 public:
  void expand(kts_FloatAlt& target) const;
  kbs_Object& copy(const kbs_Object& other) override;  // also from a dense one
  void clear() override;
  void fields(kbs_FieldIo& io);
};

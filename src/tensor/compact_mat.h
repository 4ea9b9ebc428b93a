// Projections whose rows are quantised vectors, each applied to a window of the input.
#pragma once

#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_arr.h"
#include "tensor/compact_vec.h"
#include "tensor/matrix_alt.h"

class kts_FloatAlt;

class kts_CompactMat : public kbs_ObjectImpl<kts_CompactMat, kts_VectorMap> {
 public:
  int32_t width = 0;  // of the input
  int32_t height = 0;
  kbs_ObjectArr vecArr;  // of kts_CompactVec
  kbs_IntArr offsArr;    // where each row's window begins

  void expand(kbs_Object& target) const;  // anything that copies from a sparse matrix

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;  // `in` as long as the width
  void fields(kbs_FieldIo& io);

 private:
  void requireFit() const;
};

class kts_CompactAlt : public kts_MatrixAlt<kts_CompactAlt, kts_CompactMat> {
 public:
  void expand(kts_FloatAlt& target) const;
  void fields(kbs_FieldIo& io);
};

// Arrays of double vectors, and the matrix that has them as rows of equal size.
#pragma once

#include "tensor/double_vec.h"

// Registered as a double vector, so it is one: always empty, hidden behind the array of rows.
class kts_DoubleVecArr : public kbs_ObjectImpl<kts_DoubleVecArr, kts_DoubleVec>,
                         public krt_TmplArr<kts_DoubleVec> {
  using Rows = krt_TmplArr<kts_DoubleVec>;

 public:
  using Element = kts_DoubleVec;
  using Rows::append;
  using Rows::begin;
  using Rows::capacity;
  using Rows::data;
  using Rows::end;
  using Rows::fill;
  using Rows::resize;
  using Rows::setSize;
  using Rows::size;
  using Rows::operator[];

  bool operator==(const kbs_Object& other) const override;  // nearly the same vectors
  void clear() override { Rows::clearArr(); }
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;
};

class kts_DoubleMat : public kbs_ObjectImpl<kts_DoubleMat, kts_DoubleVecArr> {
 public:
  ksm_InStream& read(ksm_InStream& in) override;  // also takes the rows without header and version
};

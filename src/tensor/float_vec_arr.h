// An array of float vectors, which may differ in size. It is a vector map only for the matrix that
// derives from it; mapping with the bare array is fatal.
#pragma once

#include "tensor/float_vec.h"
#include "tensor/vector_map.h"

class kts_FloatVecArr : public kbs_ObjectImpl<kts_FloatVecArr, kts_VectorMap>,
                        public krt_TmplArr<kts_FloatVec> {
 public:
  kts_FloatVecArr() = default;
  explicit kts_FloatVecArr(int32_t size) : krt_TmplArr(size) {}

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;

  bool operator==(const kbs_Object& other) const override;  // nearly the same vectors
  void clear() override { clearArr(); }
  ksm_OutStream& write(ksm_OutStream& out) const override;
  ksm_InStream& read(ksm_InStream& in) override;

 protected:
  void readRows(ksm_InStream& in);  // from the size on
};

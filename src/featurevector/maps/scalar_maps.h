// Maps from a feature vector to a confidence or a weight.
#pragma once

#include "image/byte_image.h"
#include "kernel/basic/object_arr.h"
#include "tensor/float_vec.h"
#include "tensor/scalar_map.h"

// How alike the input is to a stored vector.
class qfs_KernelScalarMap : public kbs_ObjectImpl<qfs_KernelScalarMap, kts_ScalarMap> {
 public:
  kbs_ObjectRef kernel;  // a kts_ScalarRelation
  kts_FloatVec vec;

  float map(const kts_FloatVec& x) const override;
  void fields(kbs_FieldIo& io);
};

// The mean of half the margins by which the stages pass their thresholds. The first stage that
// fails ends the sum and takes 1 off the result. Without stages the result is 1.
class qfs_CascadeMap : public kbs_ObjectImpl<qfs_CascadeMap, kts_ScalarMap> {
 public:
  kbs_ObjectArr mapArr;  // of kts_ScalarMap
  kbs_FloatArr thrArr;

  float map(const kts_FloatVec& x) const override;
  void fields(kbs_FieldIo& io);
};

// Looks two projections of the input up in a table, which covers -1 to 1 around the offsets.
class qfs_Hist2DScalarMap : public kbs_ObjectImpl<qfs_Hist2DScalarMap, kts_ScalarMap> {
 public:
  kts_FloatVec vx;  // chooses the column
  kts_FloatVec vy;  // chooses the row
  float tx = 0;
  float ty = 0;
  kim_ByteImage confImage;  // 256 would stand for 1

  float map(const kts_FloatVec& x) const override;
  void fields(kbs_FieldIo& io);
};

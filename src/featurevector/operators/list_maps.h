// Maps that are made of other maps, in a row or side by side. Lists may be nested.
#pragma once

#include "kernel/basic/object_arr.h"
#include "kernel/basic/scratch.h"
#include "tensor/float_vec.h"
#include "tensor/vector_map.h"

class qop_ListMap : public kts_VectorMap {
 public:
  kbs_ObjectArr vecMapArr;  // of kts_VectorMap

  // Reading also takes the older text, in which the bare maps are followed by "end_of_list".
  void fields(kbs_FieldIo& io);

 protected:
  kbs_Scratch<kts_FloatVec> result_;  // the output of the members that have run
  kbs_Scratch<kts_FloatVec> step_;    // the output of the running member
};

// Applies the maps one after another. Without any, the input passes unchanged.
class qop_ChainMap : public qop_ListMap {
 public:
  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
};

class qop_VecMapArrChnVecMap : public kbs_ObjectImpl<qop_VecMapArrChnVecMap, qop_ChainMap> {
 public:
  kbs_Object& copy(const kbs_Object& other) override;  // unlike its twin, also from an array
  void fields(kbs_FieldIo& io) { qop_ChainMap::fields(io); }
};

class qqc_VecMapArrChnVecMap : public kbs_ObjectImpl<qqc_VecMapArrChnVecMap, qop_ChainMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_ChainMap::fields(io); }
};

// Applies every map to the input and concatenates the results.
class qop_ParallelMap : public qop_ListMap {
 public:
  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;
};

class qop_VecMapPrlArrVecMap : public kbs_ObjectImpl<qop_VecMapPrlArrVecMap, qop_ParallelMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_ParallelMap::fields(io); }
};

class qqc_VecMapPrlArrVecMap : public kbs_ObjectImpl<qqc_VecMapPrlArrVecMap, qop_ParallelMap> {
 public:
  void fields(kbs_FieldIo& io) { qop_ParallelMap::fields(io); }
};

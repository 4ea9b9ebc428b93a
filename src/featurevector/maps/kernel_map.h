// Mixes the results of several expert maps. Each counts as much as its prototype is alike to the
// input; a fixed map and the input itself may join with constant weights. The weights sum to 1.
#pragma once

#include "kernel/basic/object_arr.h"
#include "kernel/basic/scratch.h"
#include "tensor/float_vec_arr.h"

class qfs_KernelMap : public kbs_ObjectImpl<qfs_KernelMap, kts_VectorMap> {
 public:
  kts_FloatVecArr vecArr;   // a prototype for each expert
  kbs_ObjectArr kernelArr;  // of kts_ScalarRelation; the last serves all further experts
  kbs_ObjectArr mapArr;     // the experts
  bool spheric = false;     // scales each map's result, and the whole, to length 1
  bool additive = true;     // sums the results; otherwise they follow one another

  // These vector maps may be left out.
  kbs_ObjectRef mainPreMap;    // comes before the experts, the fixed map and the bypass
  kbs_ObjectRef weightPreMap;  // comes before the kernels
  kbs_ObjectRef fixedMap;

  float fixedWeight = 1;
  float bypassWeight = 0;

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;

  void clear() override;  // drops the experts
  void fields(kbs_FieldIo& io);

 private:
  float weighExperts(const kts_FloatVec& in) const;  // returns the inverse of all weights' sum
  void addMapped(const kbs_ObjectRef& map, const kts_FloatVec& in, float weight) const;
  void addBlock(float weight) const;

  struct Work {
    kbs_FloatArr weights;
    kts_FloatVec preMapped;
    kts_FloatVec block;
    kts_FloatVec mixture;
  };
  kbs_Scratch<Work> work_;
};

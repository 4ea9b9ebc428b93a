// Vector maps that are made of others.
#pragma once

#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_arr.h"
#include "kernel/basic/scratch.h"
#include "tensor/float_vec.h"
#include "tensor/vector_map.h"

// Blends two maps: w Q + (1 - w) R, where w depends on the input.
class qfs_BiMap : public kbs_ObjectImpl<qfs_BiMap, kts_VectorMap> {
 public:
  kbs_ObjectRef scalarMap;  // gives w, which isn't clamped
  kbs_ObjectRef mapQ;
  kbs_ObjectRef mapR;
  kbs_ObjectRef weightPreMap;  // comes before the scalar map; may be empty
  kbs_ObjectRef mainPreMap;    // comes before Q and R; may be empty

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;

  void clear() override;  // keeps the two pre maps
  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    kts_FloatVec preMapped, q, r;
  };
  kbs_Scratch<Work> work_;
};

// The results of mapped slices, one after another.
class qfs_JoinedSlices {
 public:
  void start() { joined_.setSize(0); }
  // The slice must lie inside the vector. An empty reference adds nothing.
  void add(const kbs_ObjectRef& map, const kts_FloatVec& in, int32_t offset, int32_t size);
  const kts_FloatVec& result() const { return joined_; }

 private:
  kts_FloatVec mapped_;
  kts_FloatVec joined_;
};

// Maps two slices, which may overlap, and joins the results.
class qfs_SplitMap : public kbs_ObjectImpl<qfs_SplitMap, kts_VectorMap> {
 public:
  int32_t offs1 = 0;
  int32_t size1 = 0;
  int32_t offs2 = 0;
  int32_t size2 = 0;
  kbs_ObjectRef map1;  // a slice without a map is dropped
  kbs_ObjectRef map2;

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;

  void fields(kbs_FieldIo& io);

 private:
  kbs_Scratch<qfs_JoinedSlices> slices_;
};

// Cuts the whole input into blocks, maps each and joins the results.
class qfs_LocalMapArr : public kbs_ObjectImpl<qfs_LocalMapArr, kts_VectorMap> {
 public:
  kbs_IntArr sizeArr;
  kbs_ObjectArr mapArr;  // a block with an empty element is dropped

  using kts_VectorMap::map;
  void map(const kts_FloatVec& in, kts_FloatVec& out) const override;

  void clear() override;
  void fields(kbs_FieldIo& io);

 private:
  kbs_Scratch<qfs_JoinedSlices> slices_;
};

// Maps that apply a list of maps, one after another. Without a list the input passes unchanged.
#pragma once

#include "kernel/basic/object_collection.h"
#include "tensor/vector_map.h"

template <class Self, class Map, class Vec>
class kts_MapChain : public kbs_ObjectImpl<Self, Map> {
 public:
  kbs_ObjectRef mapArrRef;  // a collection of maps

  using Map::map;
  void map(const Vec& in, Vec& out) const override;

  kbs_Object& copy(const kbs_Object& other) override;  // a chain or a collection
  void resolveRefs() override;
  void clear() override { mapArrRef.clear(); }
};

class kts_VectorMapArr : public kts_MapChain<kts_VectorMapArr, kts_VectorMap, kts_FloatVec> {
 public:
  void fields(kbs_FieldIo& io);
};

class kts_VectorMap2DArr
    : public kts_MapChain<kts_VectorMap2DArr, kts_VectorMap2D, kts_Float2DVec> {
 public:
  void fields(kbs_FieldIo& io);
};

/*
 * Runs a vector through a list of maps, the result of one being the input of the next. The list
 * hangs on mapArrRef; copy fills it with a clone when given a bare collection.
 */
#include "tensor/vector_map_arr.h"

#include "kernel/runtime/nesting.h"
#include "kernel/runtime/object_class.h"
#include "tensor/float2d_vec.h"
#include "tensor/float_vec.h"

KBS_CLASS(kts_VectorMapArr, kts_VectorMap);
KBS_CLASS(kts_VectorMap2DArr, kts_VectorMap2D);

template <class Self, class Map, class Vec>
void kts_MapChain<Self, Map, Vec>::map(const Vec& in, Vec& out) const {
  // A list of files may name a chain that holds the same list.
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);
  // Null without a list, which skips the loop and leaves out equal to in.
  const auto* maps = mapArrRef.asOptional<const kbs_ObjectCollection>();
  if (&out != &in) out = in;
  Vec next;
  for (int32_t i = 0; maps && i < maps->size(); ++i) {
    // Writes into a separate buffer, so no map here runs in place; the swap makes its result the
    // next input.
    maps->elementAs<Map>(maps->idAt(i)).map(out, next);
    std::swap(out, next);
  }
}

template <class Self, class Map, class Vec>
kbs_Object& kts_MapChain<Self, Map, Vec>::copy(const kbs_Object& other) {
  if (!other.isKindOf(kbs_ObjectCollection::descriptor()))
    return kbs_ObjectImpl<Self, Map>::copy(other);
  mapArrRef.setClone(other);
  return *this;
}

template <class Self, class Map, class Vec>
void kts_MapChain<Self, Map, Vec>::resolveRefs() {
  if (mapArrRef) mapArrRef.object->resolveRefs();
}

// The members are defined here and not in the header, so each chain class needs its instantiation.
template class kts_MapChain<kts_VectorMapArr, kts_VectorMap, kts_FloatVec>;
template class kts_MapChain<kts_VectorMap2DArr, kts_VectorMap2D, kts_Float2DVec>;

static void chainFields(kbs_FieldIo& io, kbs_ObjectRef& maps) {
  io.bareVersion(100);
  io("map arr ref = ", maps);
}

void kts_VectorMapArr::fields(kbs_FieldIo& io) { chainFields(io, mapArrRef); }
void kts_VectorMap2DArr::fields(kbs_FieldIo& io) { chainFields(io, mapArrRef); }

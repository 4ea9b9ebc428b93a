/*
 * Runs a list of maps, either each on the output of the one before it or all on the same input
 * with their outputs joined. Both ways collect in result_ and step_ and write to out only at the
 * end, so an input that is also the output stays intact while members still read it.
 */
#include "featurevector/operators/list_maps.h"

#include "kernel/basic/object_list.h"
#include "kernel/runtime/nesting.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qop_VecMapArrChnVecMap, qop_ChainMap);
KBS_CLASS(qqc_VecMapArrChnVecMap, qop_ChainMap);
KBS_CLASS(qop_VecMapPrlArrVecMap, qop_ParallelMap);
KBS_CLASS(qqc_VecMapPrlArrVecMap, qop_ParallelMap);

void qop_ListMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  if (io.optional("vec map arr = ", vecMapArr)) return;
  kbs_ObjectList maps;
  while (!io.in().acceptKeyword("end_of_list")) maps.appendEmpty().read(io.in());
  vecMapArr.assign(maps, kbs_SHARE);
}

void qop_ChainMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  // A member may be a list of files, which may name a chain that holds the same list.
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);
  const kts_FloatVec* current = &in;
  for (int32_t i = 0; i < vecMapArr.size(); ++i) {
    vecMapArr.elementAs<kts_VectorMap>(i).map(*current, *step_);
    // After the swap the next member reads result_ and writes step_, so its input isn't
    // overwritten while it runs.
    result_->swap(*step_);
    current = &*result_;
  }
  out = *current;
}

kbs_Object& qop_VecMapArrChnVecMap::copy(const kbs_Object& other) {
  const auto* maps = kbs_maybe<kbs_ObjectArr>(&other);
  if (!maps) return kbs_ObjectImpl::copy(other);
  vecMapArr = *maps;
  return *this;
}

void qop_ParallelMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);
  // The scratch vector may still hold the output of an earlier call, to which append would add.
  result_->setSize(0);
  for (int32_t i = 0; i < vecMapArr.size(); ++i) {
    vecMapArr.elementAs<kts_VectorMap>(i).map(in, *step_);
    result_->append(*step_);
  }
  out = *result_;
}

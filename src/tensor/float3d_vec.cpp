/*
 * Passes the coordinates to the tuple helpers in the order x, y, z, which reading and writing must
 * share.
 */
#include "tensor/float3d_vec.h"

#include "kernel/runtime/class_id.h"
#include "tensor/tuple_io.h"

const kbs_ClassId& kts_Float3DVec::classId() const { return kbs_classByName("kts_Float3DVec"); }
ksm_OutStream& kts_Float3DVec::write(ksm_OutStream& out) const {
  return kts_writeTuple(out, x, y, z);
}
ksm_InStream& kts_Float3DVec::read(ksm_InStream& in) { return kts_readTuple(in, x, y, z); }

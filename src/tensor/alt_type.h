// Which freedom an alignment has: the kind of affine map that is fitted.
#pragma once

#include "kernel/basic/enum_names.h"

enum kts_AltType : int32_t {
  kts_IDENTITY = 1,
  kts_TRANS = 2,
  kts_TRANS_SCALE = 3,
  kts_RIGID = 4,
  kts_LINEAR = 5,
  kts_TRANS_SCALE_XYZ = 6,
  kts_RIGID_MIRROR = 7,
  kts_RIGID_L2 = 8,
  kts_RIGID_MIRROR_L2 = 9,
};

// For the stream form of a class: io("alt type = ", altType, kts_altTypeNames).
extern const kbs_EnumNames kts_altTypeNames;

kbs_String kts_altTypeName(int32_t type);
// The name as a bare word. Values and words without a match are fatal.
ksm_OutStream& kts_writeAltType(ksm_OutStream& out, int32_t type);
ksm_InStream& kts_readAltType(ksm_InStream& in, int32_t& type);

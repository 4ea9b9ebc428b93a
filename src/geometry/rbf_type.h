// The kernels of the radial-basis warps.
#pragma once

#include "kernel/basic/enum_names.h"

enum kge_RBFType : int32_t {
  kge_RBF_IDENTITY = 1,  // no kernel: the warp is its affine part
  kge_RBF_LINEAR = 2,
  kge_RBF_THIN_PLATE_SPLINE = 3,
  kge_RBF_GAUSSIAN = 4,
  kge_RBF_GAUSSIAN_AUTO = 5,  // the automatic kinds take their width from the points' distances
  kge_RBF_GAUSSIAN_AUTO_LOCAL = 6,
  kge_RBF_TRANS_FUNC = 7,
  kge_RBF_ONE_SIDE_CUBIC_SPLINE = 8,
  kge_RBF_HAIRY = 9,
  kge_RBF_HAIRY_AUTO = 10,
  kge_RBF_HAIRY_AUTO_LOCAL = 11,
};

extern const kbs_EnumNames kge_rbfTypeNames;  // for the stream forms of classes

// The name as a bare word. Fatal for other names and values.
ksm_OutStream& kge_writeRBFType(ksm_OutStream& out, int32_t type);
ksm_InStream& kge_readRBFType(ksm_InStream& in, int32_t& type);
kbs_String kge_rbfTypeName(int32_t type);

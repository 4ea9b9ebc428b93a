/*
 * Gets the plain score by calling dispRelate and dropping the displacement it fills in.
 */
#include "cue/disp_sim_relator.h"

#include "kernel/runtime/object_class.h"
#include "tensor/float2d_vec.h"

KBS_CLASS(kvc_DispSimRelator, kvc_Relator);

float kvc_DispSimRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  kts_Float2DVec disp;
  return dispRelate(a, b, disp);
}

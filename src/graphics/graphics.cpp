/*
 * Makes kgr_Graphics known to the runtime as an abstract class below kbs_Object.
 */
#include "graphics/graphics.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kgr_Graphics, kbs_Object);

// Small operations on single images that face finders and template makers share.
#pragma once

#include "image/byte_image.h"
#include "image/float_image.h"
#include "tensor/float2d_alt.h"

// Rotates the source about its centre (radians) into a target that is just large enough. Returns
// the map from source to target coordinates.
kts_Float2DAlt qfr_rotateImage(const kim_ByteImage& source, kim_ByteImage& target, float angle);

// Fades the patch into its mean like kim_SoftCircle, but weighs in double and takes any shape. A
// patch narrower than 2 pixels stays as it is.
void qfr_fermiWindowPatch(kim_FloatImage& patch);

// Brings the patch to mean 0 and deviation 1. One without variation becomes all 0.
void qfr_standardizePatch(kim_FloatImage& patch);

// A checksum over a lattice of about that many pixels, by which templates of the same picture are
// recognised. It is never 0.
int32_t qfr_imageStamp(const kim_ByteImage& image, int32_t samples);

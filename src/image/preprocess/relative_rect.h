// The part of a rectangle that is given in fractions of its width and height: (0, 0, 1, 1) is all
// of it.
#pragma once

#include "tensor/rect.h"

// Each side moves by a whole number of pixels, rounded toward zero.
kts_IntRect kim_relativeRect(const kts_IntRect& rect, const kts_FloatRect& fractions);
kts_FloatRect kim_relativeFloatRect(const kts_FloatRect& rect, const kts_FloatRect& fractions);

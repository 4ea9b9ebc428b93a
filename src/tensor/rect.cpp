/*
 * Implements the integer and float rectangles: conversion between them, scaling and moving, and
 * their stream form. Both write their corners through one shared helper, so their text has the
 * same layout. kts_FloatRectObj wraps a float rectangle as an object of its own. The copy methods
 * look at the class of the source first and convert where it differs from the target.
 */
#include "tensor/rect.h"

#include "kernel/runtime/object_class.h"
#include "tensor/alt_type.h"
#include "tensor/float2d_alt.h"

KBS_CLASS(kts_IntRect, kbs_Object);
KBS_CLASS(kts_FloatRect, kbs_Object);
KBS_CLASS(kts_FloatRectObj, kbs_Object);

namespace {
// Text: "vecMin = ( 0, 0 ) vecMax = ( 10, 20 ) " on the owner's line.
template <class Rect>
void corners(kbs_FieldIo& io, Rect& rect) {
  io.exactLabel("vecMin = ");
  io.value(rect.vecMin);
  io.text(" ");
  io.exactLabel("vecMax = ");
  io.value(rect.vecMax);
  io.text(" ");
}
}  // namespace

kts_IntRect& kts_IntRect::setRounded(const kts_FloatRect& rect, kts_Rounding mode) {
  vecMin.setRounded(rect.vecMin, mode);
  vecMax.setRounded(rect.vecMax, mode);
  return *this;
}

kbs_Object& kts_IntRect::copy(const kbs_Object& other) {
  // A float rectangle goes through the converting constructor, which cuts toward zero; other
  // sources must pass the cast below.
  if (const auto* rect = kbs_maybe<kts_FloatRect>(&other)) return *this = kts_IntRect(*rect);
  return *this = kbs_as<kts_IntRect>(other);
}

void kts_IntRect::fields(kbs_FieldIo& io) { corners(io, *this); }

kts_Float2DVec kts_FloatRect::center() const {
  kts_Float2DVec sum = vecMin + vecMax;
  return sum *= 0.5f;
}

kts_FloatRect& kts_FloatRect::setCentered(const kts_Float2DVec& centre, float w, float h) {
  // Half sizes and sums are doubles, so each side is rounded to float only once, at the end.
  const double halfWidth = w * 0.5;
  const double halfHeight = h * 0.5;
  return set(float(centre.x - halfWidth), float(centre.y - halfHeight), float(centre.x + halfWidth),
             float(centre.y + halfHeight));
}

kts_FloatRect& kts_FloatRect::enlarge(float margin) {
  const kts_Float2DVec m(margin, margin);
  vecMax += m;
  vecMin -= m;
  // Matters for a negative margin larger than half a side: from 0 to 4 with margin -3, the maximum
  // becomes 1 and the minimum 3, so the minimum is pulled back to 1 and the width is 0.
  vecMin = kts_Float2DVec(std::min(vecMax.x, vecMin.x), std::min(vecMax.y, vecMin.y));
  return *this;
}

kts_FloatRect kts_FloatRect::scaled(float factor) const {
  const kts_Float2DVec c = center();
  // Scales the offsets of the corners from the centre. The rectangle (0, 0) to (4, 2) with factor
  // 2 has the offsets (-2, -1) and (2, 1) and becomes (-2, -1) to (6, 3).
  kts_Float2DVec toMin = vecMin - c;
  kts_Float2DVec toMax = vecMax - c;
  return {c + (toMin *= factor), c + (toMax *= factor)};
}

kts_FloatRect& kts_FloatRect::map(const kts_VectorMap2D& map) {
  vecMin = map.map(vecMin);
  vecMax = map.map(vecMax);
  return *this;
}

kts_FloatRect& kts_FloatRect::mapToGrid(const kts_FloatRect& source, const kts_IntRect& frame,
                                        int32_t w, int32_t h) {
  // Computes in double and multiplies before dividing, to round to float once. In a frame from 10
  // to 30 on a grid of 10 cells, 20 becomes 10 * 10 / 20 = 5. The frame must not be empty.
  const auto onGrid = [&](const kts_Float2DVec& p) {
    return kts_Float2DVec(float((double(p.x) - frame.vecMin.x) * w / frame.width()),
                          float((double(p.y) - frame.vecMin.y) * h / frame.height()));
  };
  vecMin = onGrid(source.vecMin);
  vecMax = onGrid(source.vecMax);
  return *this;
}

// Scales by the ratio of the diagonals where the type allows it, then shifts centre onto centre.
// From (0, 0), (3, 4) to (10, 10), (16, 18) the diagonals are 5 and 10, so the scale is 2 and the
// shift (13, 14) - (3, 4) = (10, 10). kts_IDENTITY ignores the target, and kts_TRANS keeps the
// unit matrix. Types not listed are fatal.
kts_Float2DAlt kts_FloatRect::altTo(const kts_FloatRect& target, int32_t altType) const {
  kts_Float2DAlt result;
  result.initIdentity();
  switch (altType) {
    case kts_IDENTITY:
      return result;
    case kts_TRANS:
      break;
    case kts_TRANS_SCALE:
    case kts_RIGID:
    case kts_LINEAR:
    case kts_RIGID_MIRROR: {
      // The lower bound keeps a source without extent from dividing by 0.
      const double diagonal = std::max((vecMax - vecMin).norm(), 1e-20);
      result.mat =
          kts_Float2DMat::diagonal(float((target.vecMax - target.vecMin).norm() / diagonal));
      break;
    }
    default:
      krt_fatal();
  }
  result.vec = target.center() - result.mat.map(center());
  return result;
}

kbs_Object& kts_FloatRect::copy(const kbs_Object& other) {
  // Both foreign classes are tried before the cast, which accepts only this class.
  if (const auto* rect = kbs_maybe<kts_IntRect>(&other)) return *this = *rect;
  if (const auto* item = kbs_maybe<kts_FloatRectObj>(&other)) return *this = item->rect;
  return *this = kbs_as<kts_FloatRect>(other);
}

void kts_FloatRect::fields(kbs_FieldIo& io) { corners(io, *this); }

ksm_OutStream& kts_FloatRect::writeValue(ksm_OutStream& out) const {
  // The fields method serves reading as well and so isn't const; a copy lets a const rectangle be
  // written.
  kts_FloatRect rect = *this;
  kbs_FieldIo io(out, descriptor());
  rect.fields(io);
  return out;
}

ksm_InStream& kts_FloatRect::readValue(ksm_InStream& in) {
  kbs_FieldIo io(in, descriptor());
  fields(io);
  return in;
}

void kts_FloatRectObj::fields(kbs_FieldIo& io) { io.value(rect); }

// The line of the points start + t * direction. A plain value.
#pragma once

#include "tensor/double_points.h"

class kts_Line {
 public:
  kts_Double2DVec start;
  kts_Double2DVec direction;

  constexpr kts_Line() = default;
  constexpr kts_Line(const kts_Double2DVec& from, const kts_Double2DVec& along)
      : start(from), direction(along) {}
  kts_Line& set(const kts_Double2DVec& from, const kts_Double2DVec& along) {
    return *this = kts_Line(from, along);
  }

  double intersect(const kts_Line& other) const;  // this line's t; the largest float if parallel

  const kbs_ClassId& classId() const;
  ksm_OutStream& write(ksm_OutStream& out) const;
  ksm_InStream& read(ksm_InStream& in);
};

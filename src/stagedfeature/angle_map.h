// Calibrates the pan or tilt of a detection by a piecewise linear curve that is symmetric about 0.
// Besides the given anchors, the curve starts at 0 -> 0 and ends at 90 -> 90.
#pragma once

#include "kernel/basic/float_arr.h"

class qsf_AngleMap : public kbs_Object {
 public:
  kbs_FloatArr srcArr;  // the anchors' inputs in degrees, ascending
  kbs_FloatArr dstArr;  // their outputs

 protected:
  // Without anchors every angle stays as it is. Beyond 90 the last segment is extended. `Share` is
  // the type of one product: float for colour, double for grey; so the last digits differ.
  template <class Share>
  float mapAngle(float angle) const;
  void mapFields(kbs_FieldIo& io);

 private:
  void readAnchorList(ksm_InStream& in);
};

class qcf_AngleMap : public kbs_ObjectImpl<qcf_AngleMap, qsf_AngleMap> {
 public:
  float map(float angle) const;

  void fields(kbs_FieldIo& io) { mapFields(io); }
};

class qlf_AngleMap : public kbs_ObjectImpl<qlf_AngleMap, qsf_AngleMap> {
 public:
  float map(float angle) const;

  void fields(kbs_FieldIo& io) { mapFields(io); }
};

// One site of a three-dimensional face model: where it lies, which way the surface faces there, and
// how features are taken at it. Its text form is one line of key=value pairs, with few digits.
#pragma once

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/object_impl.h"
#include "tensor/float3d_vec.h"

// The figures of a site. Lengths are in the units of the model.
struct qfv_CueParam {
  kts_Float3DVec pos;
  kts_Float3DVec surface;  // the normal, of any length; (0, 0, -1) faces the camera
  float k = 0;             // the wave number of the first Gabor level
  float factor = 0;        // from the wave number of one level to that of the next
  float sigma = 0;         // the envelope has a deviation of sigma / k
  float radius = 0;        // half the side of a patch
  float ang = 0;           // the first orientation, in degrees
  float axp = 0;           // the orientations span pi * 0.5^axp
  int32_t levels = 0;
  // The number of orientations. A negative one makes them run backwards, and mirrors a patch.
  int32_t spin = 0;
  float prec = 0;   // kernels end where their envelope falls to 1 / prec; 0 stands for 100
  float score = 0;  // only stored
};

class qfv_CueInfo : public kbs_ObjectImpl<qfv_CueInfo, kbs_Object>, public qfv_CueParam {
 public:
  qfv_CueInfo() = default;
  explicit qfv_CueInfo(const kbs_Object& other) { copy(other); }

  kbs_ObjectRef ivmap;  // optional: a kim_ImageVecMap that makes the vector of the patch
  kbs_ObjectRef map;    // optional: a kts_VectorMap that is applied to this vector

  void share(const qfv_CueInfo& other);  // as an assignment, but the maps are not cloned
  void mirror();                         // left to right

  int32_t valueCount() const;   // of a jet; fatal when it is negative or too large
  double logPrecision() const;  // fatal for a precision below 1
  float kernelRadius() const;   // where the kernels of the last level end

  void fields(kbs_FieldIo& io);

 private:
  void writeLine(ksm_OutStream& out) const;
  void readLine(kbs_FieldIo& io);
  void readLabelled(kbs_FieldIo& io);
  void binaryFields(kbs_FieldIo& io, int32_t version);
};

/*
 * Turns a few quantisation parameters into tables of steps and of their reciprocals, and prepares
 * the central ellipse for integer tests of points.
 */
#include "featurevector/pretemplate/jpv_param.h"

#include "featurevector/pretemplate/block_transform.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qpt_JpvParam, kbs_Object);

void qpt_JpvParam::stepTable(kbs_IntArr& out) const {
  out.setSize(qpt_BLOCK_SIZE);
  for (int32_t i = 0; i < qpt_BLOCK_SIZE; ++i) {
    const int32_t frequency = i % qpt_BLOCK_SIDE + i / qpt_BLOCK_SIDE;
    // With the default values, entry 9 has frequency 1 + 1 and gets the step 2 * 7 + 10 = 24.
    const float step = i == 0 ? floor + base : float(frequency) * factor + floor;
    out[i] = std::max(1, krt_roundToInt32(step));
  }
}

void qpt_JpvParam::reciprocalTable(kbs_IntArr& out) const {
  stepTable(out);
  for (int32_t& entry : out) entry = 65536 / entry;
}

void qpt_JpvParam::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("floor =  ", floor);
  io("factor = ", factor);
  io("base =   ", base);
  io("radius = ", radius);
  io("out down exp = ", outDownExp);
}

// Radius 100 and width 100 give 100 * 100 * 100 / 10000 * 100 = 10000, the squared half width in
// half pixels. The height must not be 0.
qpt_CentralEllipse::qpt_CentralEllipse(int32_t width, int32_t height, int32_t radius)
    : width_(uint32_t(width)),
      height_(uint32_t(height)),
      aspect_(uint32_t(int32_t(256 * width_) / height)),
      squaredRadius_(uint32_t(int32_t(uint32_t(radius) * uint32_t(radius) * width_) / 10000) *
                     width_) {}

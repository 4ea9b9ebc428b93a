// Pixels of the colour and the chroma images.
#pragma once

#include <cstdint>

#include "kernel/basic/tmpl_arr.h"

class kbs_ClassId;
class ksm_InStream;
class ksm_OutStream;

struct kbs_RGB {
  uint8_t r = 0;
  uint8_t g = 0;
  uint8_t b = 0;

  bool operator==(const kbs_RGB&) const = default;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: [r = 1, g = 2, b = 3]
  ksm_InStream& read(ksm_InStream& in);
};

struct kbs_UV {
  uint8_t u = 0;
  uint8_t v = 0;

  bool operator==(const kbs_UV&) const = default;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: [u = 1, v = 2]
  ksm_InStream& read(ksm_InStream& in);
};

void kbs_rgbToFloats(const kbs_RGB& pixel, float* floats);  // red, green, blue

// Registered, but no object of its own: the pixel array of the colour image.
class kbs_RGBByteArr : public krt_TmplArr<kbs_RGB> {
 public:
  const kbs_ClassId& classId() const;
};

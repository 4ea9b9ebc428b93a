#include "kernel/basic/colour.h"

#include "kernel/runtime/class_id.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

namespace {

struct Channel {
  const char* label;
  uint8_t* value;
};

template <int N>
void writeChannels(ksm_OutStream& out, const Channel (&channels)[N]) {
  for (const Channel& channel : channels) {
    if (out.isText()) out.writeText(channel.label);
    out.writeU8(*channel.value);
  }
  if (out.isText()) out.writeText("]");
}

template <int N>
void readChannels(ksm_InStream& in, const Channel (&channels)[N]) {
  for (const Channel& channel : channels) {
    if (in.isText()) {
      int16_t number;
      in.expectKeyword(channel.label);
      in.readI16(number);
      *channel.value = uint8_t(number);
    } else {
      in.readU8(*channel.value);
    }
  }
  if (in.isText()) in.expectKeyword("]");
}

}  // namespace

ksm_OutStream& kbs_RGB::write(ksm_OutStream& out) const {
  kbs_RGB copy = *this;
  writeChannels(out, {{"[r = ", &copy.r}, {", g = ", &copy.g}, {", b = ", &copy.b}});
  return out;
}

ksm_InStream& kbs_RGB::read(ksm_InStream& in) {
  readChannels(in, {{"[r = ", &r}, {", g = ", &g}, {", b = ", &b}});
  return in;
}

ksm_OutStream& kbs_UV::write(ksm_OutStream& out) const {
  kbs_UV copy = *this;
  writeChannels(out, {{"[u = ", &copy.u}, {", v = ", &copy.v}});
  return out;
}

ksm_InStream& kbs_UV::read(ksm_InStream& in) {
  readChannels(in, {{"[u = ", &u}, {", v = ", &v}});
  return in;
}

void kbs_rgbToFloats(const kbs_RGB& pixel, float* floats) {
  floats[0] = pixel.r;
  floats[1] = pixel.g;
  floats[2] = pixel.b;
}

const kbs_ClassId& kbs_RGBByteArr::classId() const {
  static const kbs_ClassId& registered = kbs_classByName("kbs_RGBByteArr");
  return registered;
}

#include "kernel/runtime/out_stream.h"

#include <bit>
#include <cstring>

#include "kernel/runtime/number_format.h"

static_assert(std::endian::native == std::endian::little);

namespace {
template <class Value>
void writeValue(ksm_OutStream& out, Value value) {
  if (out.isText()) {
    char text[krt_NUMBER_SIZE];
    out.writeExact(text, 1, uint64_t(krt_formatNumber(text, value) - text));
  } else {
    out.writeExact(&value, sizeof value, 1);
  }
}
}  // namespace

uint64_t ksm_OutStream::writeBytes(const void* buffer, uint64_t size) {
  const char* bytes = static_cast<const char*>(buffer);
  uint64_t done = 0;
  while (done < size && put(bytes[done])) ++done;
  return done;
}

void ksm_OutStream::writeExact(const void* buffer, uint64_t elementSize, uint64_t elements) {
  krt_require(writeElements(buffer, elementSize, elements) == elementSize * elements);
}

void ksm_OutStream::writeU8(uint8_t value) { writeValue(*this, value); }
void ksm_OutStream::writeI8(int8_t value) { writeValue(*this, value); }
void ksm_OutStream::writeU16(uint16_t value) { writeValue(*this, value); }
void ksm_OutStream::writeI16(int16_t value) { writeValue(*this, value); }
void ksm_OutStream::writeU32(uint32_t value) { writeValue(*this, value); }
void ksm_OutStream::writeI32(int32_t value) { writeValue(*this, value); }
void ksm_OutStream::writeI64(int64_t value) { writeValue(*this, value); }
void ksm_OutStream::writeFloat(float value) { writeValue(*this, value); }
void ksm_OutStream::writeDouble(double value) { writeValue(*this, value); }

void ksm_OutStream::writeHex32(uint32_t value) {
  if (!isText()) return writeU32(value);
  char text[krt_NUMBER_SIZE];
  writeExact(text, 1, uint64_t(krt_formatHex(text, value) - text));
}

void ksm_OutStream::writeBool(bool value) {
  if (isText())
    writeText(value ? "true" : "false");
  else
    writeU8(value);
}

void ksm_OutStream::writeText(const char* text) { writeExact(text, 1, std::strlen(text)); }

ksm_OutStream& ksm_endl(ksm_OutStream& out) {
  out.put('\n');
  return ksm_flush(out);
}

ksm_OutStream& ksm_flush(ksm_OutStream& out) {
  out.flush();
  return out;
}

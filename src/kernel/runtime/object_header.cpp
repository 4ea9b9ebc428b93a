#include <cmath>
#include <cstring>

#include "kernel/basic/string.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/module_registry.h"
#include "kernel/runtime/out_stream.h"

namespace {
constexpr const char* wordEnds = " \t\r\n";
}

ksm_OutStream& kbs_ClassId::writeHeader(ksm_OutStream& out) const {
  if (out.isText()) {
    out.writeText(name);
    out.writeText(" ");
  } else {
    out.writeU8(0);
    out.writeU8(uint8_t(out.mode));
    out.writeU32(id);
  }
  return out;
}

ksm_InStream& kbs_ClassId::readHeader(ksm_InStream& in) {
  if (in.isText()) {
    char word[1024];
    in.skipBlanks();
    in.readWord(word, sizeof word, wordEnds);
    *this = kbs_classByName(word);
    return in;
  }
  uint8_t kind;
  in.readU8(kind);
  krt_require(kind <= 3);
  if (kind == 0) {
    uint8_t writersMode;
    uint32_t classId;
    in.readU8(writersMode);
    in.readU32(classId);
    *this = kbs_classById(classId);
    krt_require(this->id != 0);
  } else {  // headers of old files: family, unused, module, class
    uint16_t parts[4];
    for (uint16_t& part : parts) in.readU16(part);
    *this = kbs_classByIndex(parts[0], parts[2], parts[3]);
  }
  return in;
}

kbs_ClassId kbs_ClassId::peek(ksm_InStream& in) {
  kbs_ClassId placeholder;
  placeholder.name = "kbs_NoClass";
  placeholder.baseName = "";
  if (in.isText()) {
    char word[1024];
    in.skipBlanks();
    in.peekWord(word, sizeof word, wordEnds);
    uint32_t classId;
    return kbs_isClassName(word, &classId) ? kbs_classById(classId) : placeholder;
  }
  uint8_t bytes[9];
  const uint64_t got = in.peekBytes(bytes, sizeof bytes);
  uint32_t classId = 0;
  if (got >= 6 && bytes[0] == 0) {
    std::memcpy(&classId, bytes + 2, 4);
  } else if (got == 9 && bytes[0] != 0) {
    uint16_t parts[4];
    std::memcpy(parts, bytes + 1, 8);
    if (parts[0] >= 1024 || parts[2] >= 1024 || parts[3] >= 4096) return placeholder;
    classId = uint32_t(parts[0]) << 22 | uint32_t(parts[2]) << 12 | parts[3];
  }
  return kbs_isClassId(classId) ? kbs_classById(classId) : placeholder;
}

ksm_OutStream& kbs_writeVersion(ksm_OutStream& out, const kbs_ClassId& descriptor, int32_t version,
                                bool omitName) {
  if (!out.isText()) {
    out.writeI32(version);
    return out;
  }
  if (!omitName) {
    out.writeText(descriptor.name);
    out.writeText(" version = ");
  }
  krt_String number;
  out.writeText(number.format("%i.%02i\n", version / 100, version % 100).c_str());
  return out;
}

int32_t kbs_readVersion(ksm_InStream& in, const kbs_ClassId& descriptor, int32_t highest,
                        bool omitName) {
  int32_t version;
  if (in.isText()) {
    if (!omitName) {
      in.expectKeyword(descriptor.name);
      in.expectKeyword("version =");
    }
    double number;
    in.readDouble(number);
    version = krt_toInt32(std::floor(100 * number + 0.5));
  } else {
    in.readI32(version);
  }
  krt_require(version <= highest);
  return version;
}

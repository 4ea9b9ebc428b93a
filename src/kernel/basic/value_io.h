// The stream form of a bare value, the same call for every type: numbers through the typed writes
// and reads, everything else through its own `write` and `read`.
#pragma once

#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

// The declared type of the argument alone picks the stream call, so changing a member from int16_t
// to int32_t also changes its stream form. There is no overload for uint64_t, and passing one is
// ambiguous and doesn't compile.
inline void kbs_writeValue(ksm_OutStream& out, bool v) { out.writeBool(v); }
inline void kbs_writeValue(ksm_OutStream& out, int8_t v) { out.writeI8(v); }
inline void kbs_writeValue(ksm_OutStream& out, uint8_t v) { out.writeU8(v); }
inline void kbs_writeValue(ksm_OutStream& out, int16_t v) { out.writeI16(v); }
inline void kbs_writeValue(ksm_OutStream& out, uint16_t v) { out.writeU16(v); }
inline void kbs_writeValue(ksm_OutStream& out, int32_t v) { out.writeI32(v); }
inline void kbs_writeValue(ksm_OutStream& out, uint32_t v) { out.writeU32(v); }
inline void kbs_writeValue(ksm_OutStream& out, int64_t v) { out.writeI64(v); }
inline void kbs_writeValue(ksm_OutStream& out, float v) { out.writeFloat(v); }
inline void kbs_writeValue(ksm_OutStream& out, double v) { out.writeDouble(v); }
// Open only to types whose write can be called on a const object, which keeps the plain numbers
// with the overloads above.
template <class T>
  requires requires(const T& value, ksm_OutStream& out) { value.write(out); }
void kbs_writeValue(ksm_OutStream& out, const T& value) { value.write(out); }

// The references bind to exactly their own type, so a variable of another width is a compile error
// and not a silent conversion. Each overload has to mirror the write of the same type.
inline void kbs_readValue(ksm_InStream& in, bool& v) { in.readBool(v); }
inline void kbs_readValue(ksm_InStream& in, int8_t& v) { in.readI8(v); }
// Byte arrays in text don't come here: kbs_readElements reads an int16_t for them, so that -1
// becomes 255.
inline void kbs_readValue(ksm_InStream& in, uint8_t& v) { in.readU8(v); }
inline void kbs_readValue(ksm_InStream& in, int16_t& v) { in.readI16(v); }
inline void kbs_readValue(ksm_InStream& in, uint16_t& v) { in.readU16(v); }
inline void kbs_readValue(ksm_InStream& in, int32_t& v) { in.readI32(v); }
inline void kbs_readValue(ksm_InStream& in, uint32_t& v) { in.readU32(v); }
inline void kbs_readValue(ksm_InStream& in, int64_t& v) { in.readI64(v); }
inline void kbs_readValue(ksm_InStream& in, float& v) { in.readFloat(v); }
inline void kbs_readValue(ksm_InStream& in, double& v) { in.readDouble(v); }
// Fills the object in place, so a container can pass its elements directly.
template <class T>
  requires requires(T& value, ksm_InStream& in) { value.read(in); }
void kbs_readValue(ksm_InStream& in, T& value) { value.read(in); }

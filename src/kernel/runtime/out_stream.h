// The sink on which every class writes itself: readable text in text mode, little-endian binary in
// every other. A byte that cannot be stored is fatal.
#pragma once

#include <cstdint>

#include "kernel/runtime/fatal.h"
#include "kernel/runtime/ref_counted.h"
#include "kernel/runtime/stream_mode.h"

class ksm_OutStream : public krt_RefCounted {
 public:
  uint32_t settings = 1;  // carried and copied, without a meaning to the streams
  int32_t mode = ksm_TEXT;

  bool isText() const { return mode == ksm_TEXT; }

  virtual void flush() {}
  virtual bool put(char c) = 0;
  virtual uint64_t writeBytes(const void* buffer, uint64_t size);  // the number of bytes stored
  uint64_t writeElements(const void* buffer, uint64_t elementSize, uint64_t elements) {
    return writeBytes(buffer, elementSize * elements);
  }
  virtual bool isOpen() const = 0;
  virtual void copySettings(const ksm_OutStream& other) { settings = other.settings; }
  virtual const char* fileName() const { return nullptr; }
  virtual const char* directoryName() const { return nullptr; }
  virtual int fd() const { return 0; }
  virtual int64_t seek(int64_t offset, int whence) = 0;
  virtual int64_t tell() const = 0;
  ksm_OutStream& operator=(const ksm_OutStream& other) {
    copySettings(other);
    return *this;
  }

  // The bare value: no label, blank or line end.
  void writeU8(uint8_t value);
  void writeI8(int8_t value);
  void writeU16(uint16_t value);
  void writeI16(int16_t value);
  void writeU32(uint32_t value);
  void writeI32(int32_t value);
  void writeI64(int64_t value);
  void writeHex32(uint32_t value);  // text: 0XFF
  void writeFloat(float value);     // text: six significant digits
  void writeDouble(double value);
  void writeBool(bool value);

  void writeText(const char* text);  // the characters, the same in every mode
  void writeExact(const void* buffer, uint64_t elementSize, uint64_t elements);

 protected:
  ksm_OutStream() = default;
  ksm_OutStream(const ksm_OutStream&) = delete;
};

ksm_OutStream& ksm_endl(ksm_OutStream& out);  // a line end, then flush: for logs
ksm_OutStream& ksm_flush(ksm_OutStream& out);

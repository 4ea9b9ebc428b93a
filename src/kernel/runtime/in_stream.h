// The source of bytes from which every class reads itself: a file, a block of memory or another
// stream. The typed reads parse text or take little-endian binary, as the stream's mode says.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "kernel/runtime/fatal.h"
#include "kernel/runtime/ref_counted.h"
#include "kernel/runtime/stream_mode.h"

class ksm_InStream : public krt_RefCounted {
 public:
  uint32_t settings = 1;  // carried and copied, without a meaning to the streams
  int32_t mode = ksm_DETECT;
  bool oldForm = false;      // the data began with a class header of the old binary form
  bool mayNameFiles = true;  // false for data from outside: a reference to a file is fatal then
  bool refused = false;      // a picture reader has warned that it cannot read this file

  bool isText() const { return mode == ksm_TEXT; }

  // Bytes. At the end of the data get and peek give 0 and move nothing: ask eof first.
  bool eof() { return current_ < end_ ? false : atEnd(); }
  int get() { return current_ < end_ ? *current_++ : getAtEdge(); }
  int peek() { return current_ < end_ ? *current_ : peekAtEdge(); }
  void unget(int = 0) {  // one byte back, whatever it was
    if (current_ > begin_)
      --current_;
    else
      ungetAtEdge();
  }
  virtual uint64_t readBytes(void* buffer, uint64_t size);  // fewer only at the end of the data
  virtual uint64_t peekBytes(void* buffer, uint64_t size);
  virtual bool isOpen() const = 0;
  virtual const char* fileName() const { return nullptr; }
  virtual const char* directoryName() const { return nullptr; }
  virtual int fd() const { return 0; }
  virtual int64_t seek(int64_t offset, int whence) = 0;  // whence: 0 start, 1 here, 2 end
  virtual int64_t tell() const = 0;
  virtual int64_t bytesLeft() = 0;
  virtual void copySettings(const ksm_InStream& other) { settings = other.settings; }
  ksm_InStream& operator=(const ksm_InStream& other) {  // never the source, position or mode
    copySettings(other);
    return *this;
  }

  void setMode(int32_t newMode);
  int32_t detectMode();

  // Skipping.
  ksm_InStream& skipWhitespace();  // blanks, tabs, line ends
  ksm_InStream& skipSpaces();      // blanks, tabs
  ksm_InStream& skipBlanks();      // blanks, tabs, line ends, "#" comments

  // Words and keywords. A keyword is matched to the letter after blanks and comments.
  void readWord(char* buffer, int size, const char* delimiters);
  void peekWord(char* buffer, int size, const char* delimiters);
  bool peekKeyword(const char* keyword);
  bool peekKeyword(std::string_view keyword);
  bool acceptKeyword(const char* keyword);
  void expectKeyword(const char* keyword);  // fatal when it doesn't follow
  void expectKeyword(std::string_view keyword);

  // Values. Text numbers wrap to the width asked for; a short binary value is fatal.
  void readU8(uint8_t& value);
  void readI8(int8_t& value);
  char readChar(char& value);  // one raw byte in every mode
  void readU16(uint16_t& value);
  void readI16(int16_t& value);
  void readU32(uint32_t& value);
  void readI32(int32_t& value);
  void readI64(int64_t& value);
  void readFloat(float& value);
  void readDouble(double& value);
  void readBool(bool& value);
  ksm_InStream& readBoolChained(bool& value);
  double readNumber();

  // Blocks. readBlock and peekBlock may come short at the end of the data; readExact is fatal then.
  uint64_t readBlock(void* buffer, uint64_t elementSize, uint64_t elements);
  uint64_t peekBlock(void* buffer, uint64_t elementSize, uint64_t elements);
  void readExact(void* buffer, uint64_t elementSize, uint64_t elements);

  // A count of elements that follow, each at least minBytes long in binary form (1 in text);
  // fatal when the rest of the stream cannot hold them.
  int32_t readCount(uint64_t minBytes, bool negativeIsZero = false);

 protected:
  ksm_InStream() = default;
  ksm_InStream(const ksm_InStream&) = delete;

  // Called when the window below cannot answer.
  virtual bool atEnd() = 0;
  virtual int getAtEdge() = 0;
  virtual int peekAtEdge() = 0;
  virtual void ungetAtEdge() = 0;

  // The bytes at hand; empty when each call has to ask the source.
  const uint8_t* begin_ = nullptr;
  const uint8_t* current_ = nullptr;
  const uint8_t* end_ = nullptr;

 private:
  template <class Value>
  void readInteger(Value& value);
  template <class Value>
  void readBinary(Value& value);
  bool readPlainNumber(double& result);
};

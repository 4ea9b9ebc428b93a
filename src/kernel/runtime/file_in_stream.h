// Reads a file through a window of at most 16384 bytes.
#pragma once

#include "kernel/basic/string.h"
#include "kernel/basic/tmpl_arr.h"
#include "kernel/runtime/in_stream.h"

class ksm_FileInStream : public ksm_InStream {
 public:
  ksm_FileInStream() = default;
  ksm_FileInStream(const krt_String& name, int32_t mode) { open(name, mode); }
  // Takes an open descriptor over; unless told otherwise the stream closes it.
  ksm_FileInStream(int fd, int32_t mode, bool closes = true);
  ~ksm_FileInStream() override { close(); }
  using ksm_InStream::operator=;
  ksm_FileInStream& operator=(const ksm_FileInStream& other) {
    copySettings(other);
    return *this;
  }

  void open(const krt_String& name, int32_t mode);  // fatal when the file cannot be read
  void close();
  int64_t fileSize() const;

  uint64_t readBytes(void* buffer, uint64_t size) override;
  uint64_t peekBytes(void* buffer, uint64_t size) override;  // at most one window
  bool isOpen() const override { return fd_ != -1; }
  const char* fileName() const override { return name_.length() ? name_.c_str() : nullptr; }
  const char* directoryName() const override {
    return directory_.length() ? directory_.c_str() : nullptr;
  }
  int fd() const override { return fd_; }
  int64_t seek(int64_t offset, int whence) override;
  int64_t tell() const override { return windowStart_ + (current_ - begin_); }
  int64_t bytesLeft() override;

 protected:
  bool atEnd() override { return tell() >= fileSize(); }
  int getAtEdge() override;
  int peekAtEdge() override;
  void ungetAtEdge() override;

 private:
  void placeWindow();
  void moveTo(int64_t position);
  void readAt(int64_t position, uint8_t* bytes, int64_t size);

  krt_String name_;
  krt_String directory_;
  krt_TmplArr<uint8_t> window_;
  int64_t windowStart_ = 0;  // file offset of begin_
  int64_t size_ = 0;         // -1: ask the descriptor each time
  int fd_ = -1;
  bool closes_ = true;
};

// Writes a file through a buffer of 16384 bytes.
#pragma once

#include "kernel/basic/string.h"
#include "kernel/basic/tmpl_arr.h"
#include "kernel/runtime/out_stream.h"

class ksm_FileOutStream : public ksm_OutStream {
 public:
  // What becomes of the descriptor, and of data that it refuses.
  enum class Descriptor { Owned, Standard };

  ksm_FileOutStream() = default;
  // Over an open descriptor. A standard one is never closed, and a failed write to it is dropped.
  ksm_FileOutStream(int fd, int32_t mode, Descriptor kind = Descriptor::Owned);
  ~ksm_FileOutStream() override;
  using ksm_OutStream::operator=;
  ksm_FileOutStream& operator=(const ksm_FileOutStream& other) {
    copySettings(other);
    return *this;
  }

  // Starts at the beginning; without `truncate` the file keeps what lies behind the written bytes.
  void open(const krt_String& name, int32_t mode, bool truncate);
  // Fatal unless everything is stored. Network drives and quotas may report it only here.
  void close();

  void flush() override;
  bool put(char c) override;
  uint64_t writeBytes(const void* buffer, uint64_t size) override;
  bool isOpen() const override { return fd_ != -1; }
  const char* fileName() const override { return name_.length() ? name_.c_str() : nullptr; }
  const char* directoryName() const override {
    return name_.length() ? directory_.c_str() : nullptr;
  }
  int fd() const override { return fd_; }
  int64_t seek(int64_t offset, int whence) override;  // binary modes, inside the file
  int64_t tell() const override;

 private:
  bool transfer();  // false when the file refuses the data

  krt_String name_;
  krt_String directory_;
  krt_TmplArr<char> buffer_;
  int64_t fileSize_ = 0;
  int64_t position_ = 0;  // where the first buffered byte goes
  int64_t buffered_ = 0;
  int fd_ = -1;
  Descriptor kind_ = Descriptor::Owned;
};

// Reads a block of memory that stays the caller's.
#pragma once

#include "kernel/runtime/in_stream.h"

class ksm_MemInStream : public ksm_InStream {
 public:
  ksm_MemInStream() = default;
  ksm_MemInStream(const void* data, uint64_t size, int32_t mode) { open(data, size, mode); }
  using ksm_InStream::operator=;
  ksm_MemInStream& operator=(const ksm_MemInStream& other) {
    copySettings(other);
    return *this;
  }

  bool open(const void* data, uint64_t size, int32_t mode);  // null data is fatal

  uint64_t readBytes(void* buffer, uint64_t size) override;
  uint64_t peekBytes(void* buffer, uint64_t size) override;
  bool isOpen() const override { return data_ != nullptr; }
  int64_t seek(int64_t offset, int whence) override;
  int64_t tell() const override { return (current_ - data_) + beyond_; }
  int64_t bytesLeft() override { return end_ - current_; }

 protected:
  bool atEnd() override { return true; }
  int getAtEdge() override;
  int peekAtEdge() override { return getAtEdge(); }
  void ungetAtEdge() override;

 private:
  void moveTo(int64_t position);

  const uint8_t* data_ = nullptr;
  int64_t beyond_ = 0;  // how far past the end; the window is empty there
};

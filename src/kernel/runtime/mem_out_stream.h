// Writes into the caller's buffer, which must be large enough, or into memory that grows.
#pragma once

#include "kernel/basic/tmpl_arr.h"
#include "kernel/runtime/out_stream.h"

class ksm_MemOutStream : public ksm_OutStream {
 public:
  ksm_MemOutStream(void* buffer, uint64_t capacity, int32_t mode);  // fixed
  explicit ksm_MemOutStream(int32_t mode);                          // growing
  using ksm_OutStream::operator=;
  ksm_MemOutStream& operator=(const ksm_MemOutStream& other) {
    copySettings(other);
    return *this;
  }

  int64_t size() const { return position_; }
  uint8_t* data() { return current_; }  // valid until the next write

  bool put(char c) override;
  uint64_t writeBytes(const void* buffer, uint64_t size) override;
  bool isOpen() const override { return current_ != nullptr; }
  int64_t seek(int64_t, int) override { krt_fatal(); }
  int64_t tell() const override { return size(); }

 private:
  void makeRoom(uint64_t size);

  uint8_t* current_ = nullptr;
  int64_t capacity_ = 0;
  int64_t position_ = 0;
  bool grows_ = false;
  krt_TmplArr<uint8_t> own_;
};

/*
 * Appends bytes either to a caller's block of fixed capacity or to own_, which makeRoom enlarges
 * when data doesn't fit; for a fixed block that call is fatal.
 */
#include "kernel/runtime/mem_out_stream.h"

#include <algorithm>
#include <cstring>

ksm_MemOutStream::ksm_MemOutStream(void* buffer, uint64_t capacity, int32_t newMode)
    : current_(static_cast<uint8_t*>(buffer)), capacity_(int64_t(capacity)) {
  krt_require(buffer || capacity == 0);
  mode = newMode;
}

ksm_MemOutStream::ksm_MemOutStream(int32_t newMode) : grows_(true) {
  mode = newMode;
  makeRoom(4096);
}

void ksm_MemOutStream::makeRoom(uint64_t size) {
  krt_require(grows_);
  // At least doubling keeps repeated small writes cheap: one byte more than 4096 makes 8192. The
  // limit is INT32_MAX.
  const uint64_t wanted = std::max<uint64_t>(uint64_t(position_) + size, 2 * uint64_t(capacity_));
  const uint64_t most = INT32_MAX;
  krt_require(uint64_t(position_) + size <= most);
  own_.resize(int32_t(std::min(wanted, most)));
  // Resizing may move the bytes, so the pointer is fetched anew.
  current_ = own_.data();
  capacity_ = own_.size();
}

bool ksm_MemOutStream::put(char c) {
  if (position_ == capacity_) makeRoom(1);
  current_[position_++] = uint8_t(c);
  return true;
}

uint64_t ksm_MemOutStream::writeBytes(const void* buffer, uint64_t size) {
  if (size > uint64_t(capacity_ - position_)) makeRoom(size);
  // memcpy must not get a null pointer, even for zero bytes.
  if (size > 0) std::memcpy(current_ + position_, buffer, size);
  position_ += int64_t(size);
  return size;
}

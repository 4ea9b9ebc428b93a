/*
 * Serves reads by moving current_ through the caller's block, with beyond_ counting how far a seek
 * went past the end, where reads return no data but tell still reports the position.
 */
#include "kernel/runtime/mem_in_stream.h"

#include <algorithm>
#include <cstring>

bool ksm_MemInStream::open(const void* data, uint64_t size, int32_t newMode) {
  krt_require(data);
  data_ = static_cast<const uint8_t*>(data);
  end_ = data_ + size;
  // Needs end_ for the size, and must precede setMode, whose detection peeks at the first bytes.
  moveTo(0);
  setMode(newMode);
  return true;
}

void ksm_MemInStream::moveTo(int64_t position) {
  const int64_t size = end_ - data_;
  position = std::max<int64_t>(position, 0);
  // In a block of 10 bytes, position 13 gives beyond_ = 3 with current_ at the end. The emptied
  // window then sends unget to ungetAtEdge, which steps to 12.
  beyond_ = std::max<int64_t>(position - size, 0);
  current_ = data_ + (position - beyond_);
  begin_ = beyond_ > 0 ? end_ : data_;
}

void ksm_MemInStream::ungetAtEdge() { moveTo(tell() - 1); }

int ksm_MemInStream::getAtEdge() {
  krt_require(isOpen());
  return 0;
}

uint64_t ksm_MemInStream::readBytes(void* buffer, uint64_t size) {
  const uint64_t got = peekBytes(buffer, size);
  current_ += got;
  return got;
}

uint64_t ksm_MemInStream::peekBytes(void* buffer, uint64_t size) {
  const uint64_t got = std::min<uint64_t>(size, uint64_t(end_ - current_));
  if (got > 0) std::memcpy(buffer, current_, got);
  return got;
}

int64_t ksm_MemInStream::seek(int64_t offset, int whence) {
  if (whence == 0) moveTo(offset);
  if (whence == 1) moveTo(tell() + offset);
  if (whence == 2) moveTo(end_ - data_ + offset);
  return tell();
}

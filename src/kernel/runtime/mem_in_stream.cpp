#include "kernel/runtime/mem_in_stream.h"

#include <algorithm>
#include <cstring>

bool ksm_MemInStream::open(const void* data, uint64_t size, int32_t newMode) {
  krt_require(data);
  begin_ = current_ = static_cast<const uint8_t*>(data);
  end_ = begin_ + size;
  beyond_ = 0;
  setMode(newMode);
  return true;
}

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
  const int64_t size = end_ - begin_;
  const int64_t origin = whence == 0 ? 0 : whence == 1 ? tell() : size;
  if (whence < 0 || whence > 2) return tell();
  const int64_t target = std::max<int64_t>(0, origin + offset);
  current_ = begin_ + std::min(target, size);
  beyond_ = std::max<int64_t>(0, target - size);
  return target;
}

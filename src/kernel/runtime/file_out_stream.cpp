// Files beyond 2 GB exist on 32-bit machines too.
#define _FILE_OFFSET_BITS 64

#include "kernel/runtime/file_out_stream.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include "kernel/runtime/open_files.h"
#include "kernel/runtime/paths.h"

namespace {
constexpr int32_t bufferSize = 16384;
}

ksm_FileOutStream::ksm_FileOutStream(int fd, int32_t newMode, Descriptor kind)
    : fd_(fd), kind_(kind) {
  // Only an owned descriptor is noted, as only that is given to krt_closeFile later; -1 makes a
  // stream that isn't open.
  if (fd != -1 && kind == Descriptor::Owned) krt_noteOpenFile(fd);
  mode = newMode;
  buffer_.setSize(bufferSize);
}

// Nothing fatal may happen here: who cares about the last bytes has called close.
ksm_FileOutStream::~ksm_FileOutStream() {
  if (!isOpen()) return;
  // Not flush, which is fatal when an owned file refuses the data.
  transfer();
  if (kind_ == Descriptor::Owned) krt_closeFile(fd_);
}

void ksm_FileOutStream::open(const krt_String& name, int32_t newMode, bool truncate) {
  const krt_String path = krt_withSlashes(name);
  close();
  name_ = path;
  directory_ = krt_directoryOf(path);
  // O_CLOEXEC keeps the descriptor from programs started by exec. A newly created file can be read
  // and written by its owner alone.
  fd_ = ::open(name_.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC | (truncate ? O_TRUNC : 0), 0600);
  krt_require(fd_ != -1);
  krt_noteOpenFile(fd_);
  kind_ = Descriptor::Owned;
  mode = newMode;
  buffer_.setSize(bufferSize);
  // The offset of the end is the size: 0 after truncation, else the old length, which seek needs
  // as its limit.
  fileSize_ = ::lseek(fd_, 0, SEEK_END);
  ::lseek(fd_, 0, SEEK_SET);
}

void ksm_FileOutStream::close() {
  if (!isOpen()) return;
  flush();
  // fd_ is -1 before closing can fail, so the destructor won't close the descriptor a second time.
  const int fd = std::exchange(fd_, -1);
  // An empty buffer counts as full, since buffered_ and size are both 0. The next put or
  // writeBytes on the closed stream therefore reaches its isOpen check.
  buffer_.setSize(0);
  fileSize_ = position_ = buffered_ = 0;
  if (kind_ == Descriptor::Owned) krt_require(krt_closeFile(fd));
}

// Repeats the write until the buffer is empty, since the system may take less than it is offered:
// of 16384 bytes it may store 10000, and the next round offers the other 6384.
bool ksm_FileOutStream::transfer() {
  const char* bytes = buffer_.data();
  while (buffered_ > 0) {
    const ssize_t stored = ::write(fd_, bytes, size_t(buffered_));
    // A signal came before anything was stored, so the same bytes are offered again.
    if (stored < 0 && errno == EINTR) continue;
    if (stored <= 0) {
      // Dropping the rest makes room again, so a standard stream can go on after a failure.
      buffered_ = 0;
      return false;
    }
    bytes += stored;
    buffered_ -= stored;
    position_ += stored;
  }
  // Overwriting inside the file leaves its size alone; only bytes beyond the old end raise it.
  fileSize_ = std::max(fileSize_, position_);
  return true;
}

void ksm_FileOutStream::flush() {
  const bool stored = transfer();
  krt_require(stored || kind_ == Descriptor::Standard);
}

bool ksm_FileOutStream::put(char c) {
  if (buffered_ == buffer_.size()) {
    krt_require(isOpen());
    flush();
  }
  buffer_.data()[buffered_++] = c;
  return true;
}

uint64_t ksm_FileOutStream::writeBytes(const void* buffer, uint64_t size) {
  const char* bytes = static_cast<const char*>(buffer);
  uint64_t left = size;
  while (left > 0) {
    if (buffered_ == buffer_.size()) {
      krt_require(isOpen());
      flush();
    }
    // With 16000 bytes buffered and 1000 to write, 384 fill the buffer, the next round flushes it,
    // and the other 616 start a new one.
    const uint64_t part = std::min(left, uint64_t(buffer_.size() - buffered_));
    std::memcpy(buffer_.data() + buffered_, bytes, part);
    buffered_ += int64_t(part);
    bytes += part;
    left -= part;
  }
  return size;
}

int64_t ksm_FileOutStream::seek(int64_t offset, int whence) {
  krt_require(!isText());
  if (whence < 0 || whence > 2) return tell();
  const int64_t here = tell();
  // The buffered bytes belong at the old position and may lengthen the file, so they go out before
  // fileSize_ is used and the descriptor moves.
  flush();
  const int64_t target = offset + (whence == 0 ? 0 : whence == 1 ? here : fileSize_);
  krt_require(target >= 0 && target <= fileSize_);
  if (target != position_) krt_require(::lseek(fd_, target, SEEK_SET) == target);
  return position_ = target;
}

int64_t ksm_FileOutStream::tell() const {
  krt_require(!isText());
  return position_ + buffered_;
}

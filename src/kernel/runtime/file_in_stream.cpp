// Files beyond 2 GB exist on 32-bit machines too.
#define _FILE_OFFSET_BITS 64

#include "kernel/runtime/file_in_stream.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "kernel/runtime/open_files.h"
#include "kernel/runtime/paths.h"

namespace {
// Also the longest peek, and the size from which a read may bypass the window.
constexpr int64_t windowSize = 16384;
}

// A size of -1 means unknown: fileSize then asks the system on each call, whereas open stores the
// size once. A descriptor of -1 makes a closed stream.
ksm_FileInStream::ksm_FileInStream(int fd, int32_t mode, bool closes)
    : size_(-1), fd_(fd), closes_(closes) {
  if (fd == -1) return;
  if (closes) krt_noteOpenFile(fd);
  setMode(mode);
}

void ksm_FileInStream::open(const krt_String& name, int32_t mode) {
  const krt_String path = krt_withSlashes(name);  // `name` may be this stream's own
  close();
  name_ = path;
  directory_ = krt_directoryOf(path);
  // Without a directory part, an absolute path lies in the root and any other in the working
  // directory.
  if (directory_.isEmpty()) directory_ = krt_isAbsolutePath(path.c_str()) ? "/" : ".";
  fd_ = ::open(name_.c_str(), O_RDONLY | O_CLOEXEC);
  krt_require(fd_ != -1);
  krt_noteOpenFile(fd_);
  closes_ = true;
  size_ = ::lseek(fd_, 0, SEEK_END);
  ::lseek(fd_, 0, SEEK_SET);
  setMode(mode);
}

void ksm_FileInStream::close() {
  if (fd_ == -1) return;
  // A descriptor that was only handed in stays open for its owner.
  if (closes_) krt_closeFile(fd_);
  fd_ = -1;
  begin_ = current_ = end_ = nullptr;
  windowStart_ = 0;
  size_ = 0;
  name_ = krt_String();
  directory_ = krt_String();
}

int64_t ksm_FileInStream::fileSize() const {
  if (size_ != -1) return size_;
  // Measuring moves the descriptor's offset, so it is put back for others who use it. This class's
  // own reads name their position and don't depend on it.
  const int64_t here = ::lseek(fd_, 0, SEEK_CUR);
  const int64_t size = ::lseek(fd_, 0, SEEK_END);
  ::lseek(fd_, here, SEEK_SET);
  return size;
}

int64_t ksm_FileInStream::bytesLeft() { return std::max<int64_t>(0, fileSize() - tell()); }

// Reads all of the bytes or ends fatally; pread may deliver fewer than asked, hence the loop.
void ksm_FileInStream::readAt(int64_t position, uint8_t* bytes, int64_t size) {
  while (size > 0) {
    const ssize_t got = ::pread(fd_, bytes, size_t(size), position);
    if (got < 0 && errno == EINTR) continue;
    krt_require(got > 0);  // an error, or a file that shrank
    position += got;
    bytes += got;
    size -= got;
  }
}

// Puts the window where the position lies in it. Near the end of the file it ends there.
void ksm_FileInStream::placeWindow() {
  // With 20000 bytes and position 19000, the window starts at min(19000, 20000 - 16384) = 3616 and
  // current_ stands 15384 bytes into it. The position must be taken before the window changes, and
  // the pointers set after setSize, which may replace the buffer.
  const int64_t position = tell();
  const int64_t size = fileSize();
  const int64_t length = std::min(windowSize, size);
  const int64_t start = std::min(position, size - length);
  window_.setSize(int32_t(length));
  readAt(start, window_.data(), length);
  windowStart_ = start;
  begin_ = window_.data();
  current_ = begin_ + (position - start);
  end_ = begin_ + length;
}

// Reads nothing. Negative positions become 0, while one behind the end of the file is kept.
void ksm_FileInStream::moveTo(int64_t position) {
  position = std::max<int64_t>(position, 0);
  const int64_t inWindow = position - windowStart_;
  if (inWindow >= 0 && inWindow <= end_ - begin_) {
    current_ = begin_ + inWindow;
  } else {  // the next access places the window
    // Three equal pointers make an empty window, so windowStart_ alone holds the position.
    begin_ = current_ = end_ = window_.data();
    windowStart_ = position;
  }
}

int ksm_FileInStream::getAtEdge() {
  // The 0 at the end looks like a zero byte, so callers that care must ask atEnd first.
  if (atEnd()) return 0;
  placeWindow();
  return *current_++;
}

int ksm_FileInStream::peekAtEdge() {
  if (atEnd()) return 0;
  placeWindow();
  return *current_;
}

// At position 0 the stream stays where it is; that is fatal if it is closed or the file is empty.
void ksm_FileInStream::ungetAtEdge() {
  const int64_t position = tell();
  if (position > 0)
    moveTo(position - 1);
  else
    krt_require(isOpen() && fileSize() != 0);
}

uint64_t ksm_FileInStream::readBytes(void* buffer, uint64_t size) {
  auto* bytes = static_cast<uint8_t*>(buffer);
  // Cut to what the file still holds, so a request past the end returns a smaller count instead of
  // failing in readAt.
  int64_t left = int64_t(std::min<uint64_t>(size, uint64_t(bytesLeft())));
  const uint64_t total = uint64_t(left);
  while (left > 0) {
    if (current_ == end_) {
      // Only reached with the window used up, so bytes already in it are delivered first.
      if (left >= windowSize) {  // no need to copy it twice
        const int64_t position = tell();
        readAt(position, bytes, left);
        moveTo(position + left);
        return total;
      }
      placeWindow();
    }
    const int64_t part = std::min<int64_t>(left, end_ - current_);
    std::memcpy(bytes, current_, size_t(part));
    current_ += part;
    bytes += part;
    left -= part;
  }
  return total;
}

uint64_t ksm_FileInStream::peekBytes(void* buffer, uint64_t size) {
  // The bytes must all lie in one window, since a peek may not move the position.
  krt_require(size <= uint64_t(windowSize));
  const int64_t wanted = std::min<int64_t>(int64_t(size), bytesLeft());
  // A new window starts at the position or reaches to the end of the file, so the wanted bytes fit
  // in either way.
  if (wanted > end_ - current_) placeWindow();
  if (wanted > 0) std::memcpy(buffer, current_, size_t(wanted));
  return uint64_t(wanted);
}

// 0 counts from the start, 1 from the position, 2 from the end; other values move nothing. The
// result is the position reached, so seek(-5, 0) returns 0.
int64_t ksm_FileInStream::seek(int64_t offset, int whence) {
  if (whence == 0) moveTo(offset);
  if (whence == 1) moveTo(tell() + offset);
  if (whence == 2) moveTo(fileSize() + offset);
  return tell();
}

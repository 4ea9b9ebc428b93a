#include "kernel/runtime/open_files.h"

#include <unistd.h>

#include <algorithm>

#include "kernel/runtime/fatal.h"
#include "kernel/runtime/nesting.h"

namespace {
constexpr int32_t mostFiles = 2 * krt_Nesting::deepestFile;
int files[mostFiles];
int32_t fileCount = 0;
}  // namespace

void krt_noteOpenFile(int fd) {
  files[fileCount++] = fd;
  krt_require(fileCount < mostFiles);
}

bool krt_closeFile(int fd) {
  int* const found = std::find(files, files + fileCount, fd);
  if (found == files + fileCount) return true;
  *found = files[--fileCount];
  return ::close(fd) == 0;
}

void krt_closeAllFiles() {
  while (fileCount > 0) ::close(files[--fileCount]);
}

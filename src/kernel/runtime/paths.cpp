#include "kernel/runtime/paths.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <string>

#include "kernel/runtime/messages.h"

krt_String ksm_currentDir() {
  std::string buffer(256, 0);
  while (!::getcwd(buffer.data(), buffer.size())) {
    if (errno != ERANGE) {
      krt_warning("krt_String ksm_currentDir(): cannot determine current directory");
      return krt_String();
    }
    buffer.resize(2 * buffer.size());
  }
  return krt_String(buffer.c_str());
}

krt_String krt_withSlashes(const krt_String& path) {
  std::string text = path.c_str();
  std::replace(text.begin(), text.end(), '\\', '/');
  return krt_String(text.c_str());
}

bool krt_fileExists(const char* path, int accessMode) {
  return ::access(krt_withSlashes(path).c_str(), accessMode) == 0;
}

krt_String krt_directoryOf(const krt_String& path) {
  const char* text = path.c_str();
  for (int32_t i = path.length() - 1; i >= 0; --i) {
    if (text[i] == '/') return path.left(i >= 2 && text[i - 1] == ':' ? i + 1 : i);
    if (text[i] == ':') return path.left(i + 1);
  }
  return krt_String();
}

bool krt_isAbsolutePath(const char* path) {
  const bool letter = (path[0] >= 'A' && path[0] <= 'Z') || (path[0] >= 'a' && path[0] <= 'z');
  return path[0] == '/' || (letter && path[1] == ':' && path[2] == '/');
}

krt_String& krt_String::normalizePath() {
  std::string path = krt_withSlashes(*this).c_str();
  if (!krt_isAbsolutePath(path.c_str())) path = std::string(ksm_currentDir().c_str()) + "/" + path;
  for (size_t at = 0; (at = path.find("/./", at)) != std::string::npos;) path.erase(at, 2);
  for (size_t at = 0; (at = path.find("/../", at)) != std::string::npos;) {
    const size_t parent = at > 0 ? path.rfind('/', at - 1) : std::string::npos;
    if (parent == std::string::npos) {
      krt_warning(
          "void krt_TmplString< T >::normalizePath(): processed path contains parent directory "
          "string '..' but parent directory cannot be determined");
      break;
    }
    path.erase(parent + 1, at + 4 - (parent + 1));
    at = parent;
  }
  return *this = krt_String(path.c_str());
}

kbs_String kbs_findFile(const char* name, const char* variable, int accessMode, bool* found) {
  if (found) *found = false;
  if (!name) name = "";
  const char* list = std::getenv(variable);
  if (krt_isAbsolutePath(name) || !list) return kbs_String(name);
  const krt_String directories = krt_withSlashes(list);
  const krt_String file = krt_withSlashes(name);
  constexpr const char* separators = " ;";
  for (const char* start = directories.c_str();;) {
    start += std::strspn(start, separators);
    const size_t length = std::strcspn(start, separators);
    if (length == 0) return file;
    std::string path(start, length);
    if (path.back() != '/') path += '/';
    path += file.c_str();
    if (krt_fileExists(path.c_str(), accessMode)) {
      if (found) *found = true;
      return kbs_String(path.c_str());
    }
    start += length;
  }
}

const char* kbs_classNameOfExtension(const krt_String& extension) {
  static constexpr const char* pictures[] = {
      "bmp", "dcx",  "dib", "eps", "gif", "ico", "iff", "jpeg", "jpg", "pbm", "pcx",
      "pct", "pict", "png", "pnm", "ppm", "tga", "tif", "tiff", "wmf", "xbm", "xpm",
  };
  const krt_String lower = extension.lowerCase();
  if (lower == "lst") return "kbs_ObjectFList";
  if (lower == "pgm") return "kim_ByteImage";
  const auto matches = [&](const char* picture) { return lower == picture; };
  return std::any_of(std::begin(pictures), std::end(pictures), matches) ? "kim_RGBByteImage"
                                                                        : "kbs_NoClass";
}

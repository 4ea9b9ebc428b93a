/*
 * Supplies byte-by-byte reading for streams without a block read of their own, and chooses a
 * stream's mode. setMode takes a definite mode as it is and leaves ksm_DETECT to detectMode. That
 * goes by the extension of the file name first, then by up to seven bytes from peekBytes, so
 * detection consumes nothing. A stream whose name doesn't settle the mode must override peekBytes,
 * because the one here is fatal.
 */
#include "kernel/runtime/in_stream.h"

#include <cctype>
#include <cstring>

#include "kernel/basic/string.h"

uint64_t ksm_InStream::readBytes(void* buffer, uint64_t size) {
  auto* bytes = static_cast<uint8_t*>(buffer);
  uint64_t done = 0;
  while (done < size && !eof()) bytes[done++] = uint8_t(get());
  return done;
}

uint64_t ksm_InStream::peekBytes(void*, uint64_t) { krt_fatal(); }

void ksm_InStream::setMode(int32_t newMode) {
  mode = newMode == ksm_DETECT ? detectMode() : newMode;
}

int32_t ksm_InStream::detectMode() {
  oldForm = false;
  if (const char* name = fileName()) {
    const char* dot = std::strrchr(name, '.');
    int32_t pictureMode;
    if (ksm_imageFormatOfName(dot ? dot + 1 : "", pictureMode)) return pictureMode;
  }
  uint8_t head[7];
  const uint64_t size = peekBytes(head, sizeof head);
  const auto startsWith = [&](const char* bytes, uint64_t length) {
    return size >= length && std::memcmp(head, bytes, length) == 0;
  };
  if (size == 0) return ksm_TEXT;
  // After a leading zero the second byte is itself the mode.
  if (head[0] == 0) return size > 1 ? head[1] : 0;
  if (head[0] <= 3) {
    oldForm = true;
    // First bytes 1, 2 and 3 give ksm_BINARY, ksm_BINARY + 1 and ksm_BINARY + 2.
    return ksm_BINARY + head[0] - 1;
  }
  if (startsWith("II*\0", 4) || startsWith("MM\0*", 4)) return ksm_TIFF;
  // Text can begin with these two letters too, so the seventh byte must be there and be zero.
  if (startsWith("BM", 2) && size == 7 && head[6] == 0) return ksm_BMP;
  return ksm_TEXT;
}

// Ignores case, and leaves mode untouched when the extension is unknown.
bool ksm_imageFormatOfName(const krt_String& extension, int32_t& mode) {
  static constexpr struct {
    const char* extension;
    int32_t mode;
  } formats[] = {
      {"tif", ksm_TIFF},  {"tiff", ksm_TIFF}, {"bmp", ksm_BMP}, {"ico", ksm_BMP}, {"jpg", ksm_JPEG},
      {"jpeg", ksm_JPEG}, {"gif", ksm_GIF},   {"pcx", ksm_PCX}, {"tga", ksm_TGA}, {"pnm", ksm_PNM},
      {"png", ksm_PNG},   {"pgm", ksm_PGM},   {"ppm", ksm_PPM},
  };
  const krt_String lower = extension.lowerCase();
  for (const auto& format : formats)
    if (lower == format.extension) {
      mode = format.mode;
      return true;
    }
  return false;
}

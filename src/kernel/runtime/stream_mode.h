// What a stream carries. Everything but text is binary to the typed reads and writes; the picture
// modes tell the picture classes which file format follows.
#pragma once

#include <cstdint>

class krt_String;

enum ksm_Mode : int32_t {
  ksm_DETECT = 1,  // on opening for reading: found from the file's name and first bytes
  ksm_TEXT = 2,
  ksm_BINARY = 3,
  ksm_BINARY_4 = 4,
  ksm_BINARY_5 = 5,
  ksm_TIFF = 6,
  ksm_BMP = 7,
  ksm_JPEG = 8,
  ksm_GIF = 10,
  ksm_PCX = 11,
  ksm_TGA = 12,
  ksm_PNM = 13,
  ksm_PNG = 14,
  ksm_PGM = 15,
  ksm_PPM = 16,
};

// The picture mode of a file-name extension (without the dot); false for any other extension.
bool ksm_imageFormatOfName(const krt_String& extension, int32_t& mode);

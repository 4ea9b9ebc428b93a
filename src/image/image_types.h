// The codes of the image types, and the enumerations of this folder that text files store by name.
#pragma once

#include "kernel/basic/enum_names.h"

// The low byte is the pixel type; the higher bits mark pyramids, stereo pairs and sequences.
enum kim_ImageType : int32_t {
  kim_BYTE_IMAGE = 1,
  kim_FLOAT_IMAGE = 2,
  kim_COMPLEX_IMAGE = 3,
  kim_ABS_PHASE_IMAGE = 4,
  kim_RGB_BYTE_IMAGE = 6,
  kim_UV_BYTE_IMAGE = 8,
  kim_SEGM_LC_BYTE_IMAGE = 9,
  kim_INT_IMAGE = 10,
  kim_SHORT_IMAGE = 11,
  kim_PYRAMIDAL_IMAGE = 256,
  kim_STEREO_IMAGE = 512,
  kim_IMAGE_SEQUENCE = 1024,
};

kbs_String kim_typeName(int32_t type);  // "ByteImage"; fatal for a code without a name

// How a grey image is stored in a binary stream.
enum kim_CompressionType : int32_t { kim_UNCOMPRESSED = 1, kim_4x4_PATCH = 2 };
extern const kbs_EnumNames kim_compressionTypeNames;
ksm_OutStream& kim_writeCompressionType(ksm_OutStream& out, int32_t type);
ksm_InStream& kim_readCompressionType(ksm_InStream& in, int32_t& type);

// Where to measure the grey level that a background fades into.
enum kim_PixelAvgType : int32_t { kim_PIXEL_AVG_BACKGROUND = 0, kim_PIXEL_AVG_NODES = 1 };
extern const kbs_EnumNames kim_pixelAvgTypeNames;
ksm_OutStream& kim_writePixelAvgType(ksm_OutStream& out, int32_t type);
ksm_InStream& kim_readPixelAvgType(ksm_InStream& in, int32_t& type);

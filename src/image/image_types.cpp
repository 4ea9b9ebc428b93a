/*
 * Maps the numeric codes of image types, compression and averaging to names and back. Each
 * constant table is wrapped in a kbs_EnumNames, which does the searching; the read and write
 * functions only forward to it.
 */
#include "image/image_types.h"

// Codes are sums of a pixel type and the flags 256, 512 and 1024: 769 is 512 + 256 + 1, and 1542
// is 1024 + 512 + 6. Some codes, such as 5 and 7, have a name here but no enumerator.
static constexpr kbs_EnumName typeNames[] = {
    {1, "ByteImage"},
    {2, "FloatImage"},
    {3, "ComplexImage"},
    {4, "AbsPhaseImage"},
    {5, "JetImage"},
    {6, "RGBByteImage"},
    {7, "RGBFloatImage"},
    {8, "UVByteImage"},
    {9, "SegmLCByteImage"},
    {10, "IntImage"},
    {11, "ShortImage"},
    {256, "PyramidalImage"},
    {257, "PyramidalByteImage"},
    {512, "StereoImage"},
    {513, "StereoByteImage"},
    {518, "StereoRGBByteImage"},
    {520, "StereoUVByteImage"},
    {521, "StereoSeqmLCByteImage"},  // the misspelling is deliberate
    {769, "StereoPyramidalByteImage"},
    {1024, "ImageSequence"},
    {1025, "ByteImageSequence"},
    {1026, "FloatImageSequence"},
    {1030, "RGBByteImageSequence"},
    {1033, "SegmLCByteImageSequence"},
    {1035, "ShortImageSequence"},
    {1537, "StereoByteImageSequence"},
    {1542, "StereoRGBByteImageSequence"},
    {1545, "StereoSegmLCByteImageSequence"},
};

kbs_String kim_typeName(int32_t type) { return kbs_EnumNames(typeNames).name(type); }

static constexpr kbs_EnumName compressionTypes[] = {{kim_UNCOMPRESSED, "kim_UNCOMPRESSED"},
                                                    {kim_4x4_PATCH, "kim_4x4_PATCH"}};
// Being constinit, the object is ready before any dynamic initialiser runs, so static objects
// elsewhere can use it whatever their order.
constinit const kbs_EnumNames kim_compressionTypeNames(compressionTypes);

ksm_OutStream& kim_writeCompressionType(ksm_OutStream& out, int32_t type) {
  return kim_compressionTypeNames.write(out, type);
}
ksm_InStream& kim_readCompressionType(ksm_InStream& in, int32_t& type) {
  return kim_compressionTypeNames.read(in, type);
}

// These names lack the prefix and underscores of their enumerators, unlike the compression names.
// Text files hold the strings, so renaming an enumerator must not change them.
static constexpr kbs_EnumName pixelAvgTypes[] = {{kim_PIXEL_AVG_BACKGROUND, "PixelAvgBackground"},
                                                 {kim_PIXEL_AVG_NODES, "PixelAvgNodes"}};
constinit const kbs_EnumNames kim_pixelAvgTypeNames(pixelAvgTypes);

ksm_OutStream& kim_writePixelAvgType(ksm_OutStream& out, int32_t type) {
  return kim_pixelAvgTypeNames.write(out, type);
}
ksm_InStream& kim_readPixelAvgType(ksm_InStream& in, int32_t& type) {
  return kim_pixelAvgTypeNames.read(in, type);
}

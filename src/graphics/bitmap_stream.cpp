/*
 * Stores a bitmap on a stream and restores it, in the format that the stream's mode selects. In
 * the text and binary modes a Shape goes first and the pixels follow, as numbers in text and as
 * one block in binary. The other modes hand the work to the classes for TIFF, BMP, PGM and PPM.
 * Reading needs the shape before the pixels, to check it against the rest of the stream and to
 * create the bitmap.
 */
#include "graphics/bitmap.h"
#include "graphics/bmp.h"
#include "graphics/pnm.h"
#include "graphics/tiff.h"
#include "kernel/basic/field_io.h"

namespace {

constexpr kbs_EnumName typeNameRows[] = {
    {kgr_BIT_MASK, "kgr_BIT_MASK"},           {kgr_BYTE_GRAY, "kgr_BYTE_GRAY"},
    {kgr_SHORT_555_RGB, "kgr_SHORT_555_RGB"}, {kgr_SHORT_565_RGB, "kgr_SHORT_565_RGB"},
    {kgr_LONG_RGB, "kgr_LONG_RGB"},           {kgr_LONG_ARGB, "kgr_LONG_ARGB"},
};
constexpr kbs_EnumNames typeNames(typeNameRows);

struct Shape {
  int32_t width;
  int32_t height;
  int32_t pixelType;
  int32_t alignmentExponent;

  // Serves both directions, so the order of the calls is the stored order; changing it makes
  // existing data unreadable.
  void fields(kbs_FieldIo& io) {
    io.valueVersion(100);
    io("width =              ", width);
    io("height =             ", height);
    io("pixel type =         ", pixelType, typeNames);
    io("alignment exponent = ", alignmentExponent);
    io.label("array =              ");
  }
};

void writePixels(ksm_OutStream& out, const kgr_Bitmap& bitmap) {
  if (!out.isText()) return out.writeExact(bitmap.data(), 1, uint64_t(bitmap.size()));
  for (int32_t y = 0; y < bitmap.filledRows(); ++y) {
    for (int32_t x = 0; x < bitmap.width; ++x) {
      out.writeU32(bitmap.pixel(x, y));
      out.writeText(" ");
    }
    out.writeText("\n");
  }
}

void readPixels(ksm_InStream& in, kgr_Bitmap& bitmap) {
  if (!in.isText()) return in.readExact(bitmap.data(), 1, uint64_t(bitmap.size()));
  for (int32_t y = 0; y < bitmap.filledRows(); ++y)
    for (int32_t x = 0; x < bitmap.width; ++x) {
      // Text that ends early fails here, before value could be used without having been read.
      krt_require(!in.skipBlanks().eof());
      uint32_t value;
      in.readU32(value);
      bitmap.setPixel(x, y, value);
    }
}

template <class Pnm>
ksm_InStream& readPnm(ksm_InStream& in, kgr_Bitmap& bitmap) {
  // Separate temporaries check and read, so nothing that canRead keeps in its object reaches read.
  krt_require(Pnm().canRead(in));
  return Pnm().read(in, bitmap);
}

}  // namespace

ksm_OutStream& kgr_Bitmap::write(ksm_OutStream& out) const {
  switch (out.mode) {
    case ksm_TEXT:
    case ksm_BINARY: {
      kbs_FieldIo io(out, classId());
      Shape{width, height, pixelType, alignmentExponent}.fields(io);
      writePixels(out, *this);
      return out;
    }
    case ksm_TIFF:
      return kgr_Tiff().write(out, *this);
    case ksm_BMP:
      return kgr_Bmp().write(out, *this);
    case ksm_PGM:
      return kgr_Pgm().write(out, *this);
    case ksm_PPM:
      return kgr_Ppm().write(out, *this);
  }
  krt_fatal();
}

ksm_InStream& kgr_Bitmap::read(ksm_InStream& in) {
  switch (in.mode) {
    case ksm_TEXT:
    case ksm_BINARY: {
      kbs_FieldIo io(in, classId());
      Shape shape;
      shape.fields(io);
      // Enough left for the pixels: in text each of them takes a digit at least.
      const int64_t bytes =
          bytesFor(shape.pixelType, shape.width, shape.height, shape.alignmentExponent);
      // Comes before create, so a damaged shape can't demand memory for pixels that the stream
      // doesn't hold. A text with 100 by 100 pixels needs at least 10000 more bytes.
      krt_require(bytes >= 0 &&
                  in.bytesLeft() >= (in.isText() ? int64_t(shape.width) * shape.height : bytes));
      create(shape.pixelType, shape.width, shape.height, shape.alignmentExponent);
      readPixels(in, *this);
      return in;
    }
    case ksm_TIFF:
      return kgr_Tiff().read(in, *this);
    case ksm_BMP:
      return kgr_Bmp().read(in, *this);
    case ksm_PGM:
      return readPnm<kgr_Pgm>(in, *this);
    case ksm_PPM:
      return readPnm<kgr_Ppm>(in, *this);
  }
  krt_fatal();
}

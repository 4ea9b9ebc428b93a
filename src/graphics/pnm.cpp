/*
 * Reads and writes PGM and PPM through one set of helpers; the two classes differ in the magic
 * digit, the pixel type and the bytes a row takes. Reading parses the header, checks the promised
 * size against the stream, creates the bitmap and then fills its rows. The order matters, for each
 * step starts where the one before left the stream. Writing checks the pixel type before the first
 * byte goes out.
 */
#include "graphics/pnm.h"

#include "graphics/raster.h"
#include "kernel/basic/string.h"
#include "kernel/runtime/class_id.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/messages.h"
#include "kernel/runtime/out_stream.h"

namespace {

bool hasMagic(ksm_InStream& in, char digit) {
  char magic[2];
  return in.peekBytes(magic, 2) == 2 && (magic[0] == 'P' || magic[0] == 'p') && magic[1] == digit;
}

// A number of the header, or -1. The byte behind it stays in the stream. A comment may interrupt
// the digits.
int32_t readHeaderNumber(ksm_InStream& in) {
  // Stays -1 until a digit comes. With 64 bits, ten times the largest accepted value still fits,
  // so the range check below sees the true number.
  int64_t value = -1;
  while (!in.eof()) {
    const int c = in.get();
    if (c >= '0' && c <= '9') {
      value = (value < 0 ? 0 : 10 * value) + (c - '0');
      if (value > INT32_MAX) return -1;
    } else if (c == '#') {
      // skipBlanks must see the # to pass over the comment. The digits behind it continue the
      // number: 1, a comment and 2 make 12.
      in.unget();
      in.skipBlanks();
    } else {
      in.unget();
      return c <= ' ' ? int32_t(value) : -1;
    }
  }
  // The stream ended before a byte closed the number, which fails even after digits.
  return -1;
}

// Some files name a maximum above 255 and yet hold one byte a sample. Only their length tells.
void refuseWideSamples(ksm_InStream& in, int64_t pixels, int32_t channels, int32_t maximum) {
  // A 10 by 10 PPM with maximum 65535 would need 600 bytes at 16 bits a sample. With 599 left, 599
  // / 6 = 99 is below 100 pixels, so it is read as bytes.
  if (maximum <= 255 || pixels == 0 || in.bytesLeft() / (2 * channels) < pixels) return;
  krt_warning("PGM and PPM files with 16 bits a sample are not supported (maximum value %d)",
              maximum);
  krt_fatal();
}

// Creates the bitmap and leaves the stream at the first pixel.
void readHeader(ksm_InStream& in, char digit, kgr_Bitmap& bitmap, int32_t pixelType) {
  krt_require(hasMagic(in, digit));
  in.get();
  in.get();
  int32_t numbers[3];  // width, height, maximum value
  for (int32_t& number : numbers) {
    in.skipBlanks();
    number = readHeaderNumber(in);
    krt_require(number >= 0);
  }
  // One separator stands before the pixels, and CR LF counts as one. Skipping blanks here would
  // eat pixels with low values.
  if (in.get() == '\r' && in.peek() == '\n') in.get();
  const int32_t channels = pixelType == kgr_BYTE_GRAY ? 1 : 3;
  refuseWideSamples(in, int64_t(numbers[0]) * numbers[1], channels, numbers[2]);
  kgr_requireRaster(numbers[0], numbers[1], 8 * channels, in.bytesLeft());
  bitmap.create(pixelType, numbers[0], numbers[1], 2);
}

void readRows(ksm_InStream& in, kgr_Bitmap& bitmap, int64_t rowBytes) {
  kgr_RasterReader rows(in, rowBytes);
  for (int32_t y = 0; y < bitmap.filledRows(); ++y) kgr_setRasterRow(bitmap, y, rows.nextRow());
}

void writeHeader(ksm_OutStream& out, char digit, const kgr_Bitmap& bitmap) {
  out.writeText(
      krt_String().format("P%c\n#\n%d %d\n255\n", digit, bitmap.width, bitmap.height).c_str());
}

}  // namespace

const kbs_ClassId& kgr_Pgm::classId() const {
  static const kbs_ClassId& registered = kbs_classByName("kgr_Pgm");
  return registered;
}

const kbs_ClassId& kgr_Ppm::classId() const {
  static const kbs_ClassId& registered = kbs_classByName("kgr_Ppm");
  return registered;
}

bool kgr_Pgm::canRead(ksm_InStream& in) const { return hasMagic(in, '5'); }
bool kgr_Ppm::canRead(ksm_InStream& in) const { return hasMagic(in, '6'); }

ksm_InStream& kgr_Pgm::read(ksm_InStream& in, kgr_Bitmap& bitmap) const {
  readHeader(in, '5', bitmap, kgr_BYTE_GRAY);
  readRows(in, bitmap, bitmap.width);
  return in;
}

ksm_InStream& kgr_Ppm::read(ksm_InStream& in, kgr_Bitmap& bitmap) const {
  readHeader(in, '6', bitmap, kgr_LONG_RGB);
  readRows(in, bitmap, 3 * int64_t(bitmap.width));
  return in;
}

ksm_OutStream& kgr_Pgm::write(ksm_OutStream& out, const kgr_Bitmap& bitmap) const {
  krt_require(bitmap.pixelType == kgr_BYTE_GRAY);
  writeHeader(out, '5', bitmap);
  kgr_writeRaster(out, bitmap);
  return out;
}

ksm_OutStream& kgr_Ppm::write(ksm_OutStream& out, const kgr_Bitmap& bitmap) const {
  krt_require(bitmap.pixelType == kgr_LONG_RGB && bitmap.alignmentExponent == 2);
  writeHeader(out, '6', bitmap);
  kgr_writeRaster(out, bitmap);
  return out;
}

/*
 * Writes and reads the grey image as a picture file, as text or as binary data, depending on the
 * mode of the stream. Picture files go through a bitmap. Binary data holds either plain pixels or
 * the output of the block coder, and a type byte tells the reader which. Each reading function
 * must take the fields in the order in which its writing counterpart puts them.
 */
#include "graphics/bitmap.h"
#include "image/block_coder.h"
#include "image/byte_image.h"
#include "kernel/basic/value_arr.h"

// Versions up to 1.00 store no compression type, except in the mode ksm_BINARY_4.
static constexpr int32_t newestVersion = 101;

static void writeText(ksm_OutStream& out, const kim_ByteImage& image) {
  out.writeText("compression type = ");
  kim_writeCompressionType(out, image.compressionType);
  out.writeText("\nwidth = ");
  out.writeI32(image.width());
  out.writeText("\nheight = ");
  out.writeI32(image.height());
  out.writeText("\n");
  for (int32_t y = 0; y < image.filledRows(); ++y) {
    for (int32_t x = 0; x < image.width(); ++x) {
      out.writeI16(image(x, y));
      out.writeText(" ");
    }
    out.writeText("\n");
  }
}

static void writePixels(ksm_OutStream& out, const kim_ByteImage& image) {
  out.writeI32(image.width());
  out.writeI32(image.height());
  out.writeExact(image.data(), 1, uint64_t(image.size()));
}

static void writeBlocks(ksm_OutStream& out, const kim_ByteImage& image) {
  krt_TmplArr<uint8_t> code;
  kim_encodeBlocks(image.data(), image.width(), image.height(), code);
  out.writeI16(int16_t(image.width()));
  out.writeI16(int16_t(image.height()));
  kbs_writeElements(out, code);
}

ksm_OutStream& kim_ByteImage::write(ksm_OutStream& out) const {
  if (out.mode >= ksm_TIFF && out.mode < ksm_PPM) {
    kgr_Bitmap bitmap;
    bitmap.create(kgr_BYTE_GRAY, width(), height(), bitmap.alignmentExponent);
    toBitmap(bitmap);
    // Returns before the object header is written, so neither the version nor the compression type
    // is kept in a picture file.
    return bitmap.write(out);
  }
  kim_Image::write(out);
  kbs_writeVersion(out, descriptor(), newestVersion);
  if (out.isText()) {
    // Text names the compression type, but the pixels are written as plain numbers whatever it is.
    writeText(out, *this);
    return out;
  }
  krt_require(compressionType == kim_UNCOMPRESSED || compressionType == kim_4x4_PATCH);
  // The block form stores width and height in 16 bits, so larger images are written uncompressed.
  const bool blocks =
      compressionType == kim_4x4_PATCH && width() <= INT16_MAX && height() <= INT16_MAX;
  // Stores the form really used, not the one asked for: an image 40000 pixels wide is marked
  // uncompressed, and reading it back sets compressionType to that.
  out.writeU8(blocks ? kim_4x4_PATCH : kim_UNCOMPRESSED);
  if (blocks)
    writeBlocks(out, *this);
  else
    writePixels(out, *this);
  return out;
}

static void readText(ksm_InStream& in, kim_ByteImage& image, int32_t version) {
  // The version is held times 100, so 1.00 is 100 and 1.01 is 101.
  if (version > 100) {
    in.expectKeyword("compression type =");
    in.skipBlanks();
    kim_readCompressionType(in, image.compressionType);
  }
  int32_t width;
  int32_t height;
  in.expectKeyword("width = ");
  in.readI32(width);
  in.expectKeyword("height = ");
  in.readI32(height);
  kim_setSizeToRead(image, width, height, in, 1);
  for (int32_t i = 0; i < image.size(); ++i) {
    int16_t pixel;
    in.readI16(pixel);
    // Numbers outside 0 to 255 are not refused; their low 8 bits are kept.
    image.data()[i] = uint8_t(pixel);
  }
}

static void readPixels(ksm_InStream& in, kim_ByteImage& image) {
  int32_t width;
  int32_t height;
  in.readI32(width);
  in.readI32(height);
  kim_setSizeToRead(image, width, height, in, 1);
  in.readExact(image.data(), 1, uint64_t(image.size()));
}

static void readBlocks(ksm_InStream& in, kim_ByteImage& image) {
  int16_t width;
  int16_t height;
  in.readI16(width);
  in.readI16(height);
  krt_require(width >= 0 && height >= 0);
  krt_TmplArr<uint8_t> code;
  kbs_readElements(in, code);
  // Every block has at least its two header bytes. A picture of 5 x 4 pixels has 2 x 1 blocks and
  // so needs 4 bytes or more. Checking this before setSize keeps a short code from demanding a
  // large image.
  krt_require(int64_t((width + 3) / 4) * ((height + 3) / 4) * 2 <= code.size());
  image.setSize(width, height);
  kim_decodeBlocks(code, image.data(), width, height);
}

ksm_InStream& kim_ByteImage::read(ksm_InStream& in) {
  if (in.mode >= ksm_TIFF && in.mode <= ksm_PPM) {
    kgr_Bitmap bitmap;
    bitmap.read(in);
    fromBitmap(bitmap);
    return in;
  }
  kim_Image::read(in);
  int32_t version;
  // In this old form the version is a bare 16-bit number, so its upper limit is checked here
  // instead of being passed to kbs_readVersion.
  const bool oldBlocks = in.oldForm && in.mode == ksm_BINARY_4;
  if (oldBlocks) {
    int16_t shortVersion;
    in.readI16(shortVersion);
    version = shortVersion;
    krt_require(version <= newestVersion);
  } else {
    version = kbs_readVersion(in, descriptor(), newestVersion);
  }
  if (in.isText()) {
    readText(in, *this, version);
  } else if (version > 100 || in.mode == ksm_BINARY_4) {
    uint8_t type;
    in.readU8(type);
    // Up to version 1.00 the type byte occurs only in ksm_BINARY_4, and there it must announce
    // blocks.
    krt_require(type == kim_4x4_PATCH || (type == kim_UNCOMPRESSED && version > 100));
    compressionType = type;
    if (type == kim_4x4_PATCH)
      readBlocks(in, *this);
    else
      readPixels(in, *this);
  } else {
    // Without a type byte the pixels are plain, and compressionType is not set from the stream.
    readPixels(in, *this);
  }
  return in;
}

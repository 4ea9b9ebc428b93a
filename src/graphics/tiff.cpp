/*
 * Writes one-strip TIFF files front to back and reads others from a copy held in memory. Writing
 * computes the offsets first, because the directory precedes the pixels it points to. Reading
 * loads the file in steps, walks the directory entries into the members, checks them together and
 * only then creates and fills the bitmap. Offsets to pixels and to value lists outside the
 * directory pass through checked before use, and numbers are assembled in the byte order that the
 * first letter sets.
 */
#include "graphics/tiff.h"

#include <algorithm>

#include "graphics/raster.h"
#include "kernel/runtime/class_id.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

namespace {

enum Tag : uint16_t {
  imageWidth = 256,
  imageLength = 257,
  bitsPerSample = 258,
  compression = 259,
  photometricInterpretation = 262,
  stripOffsets = 273,
  samplesPerPixel = 277,
  rowsPerStrip = 278,
  stripByteCounts = 279,
  planarConfiguration = 284,
  colorMap = 320,
  fileLength = 37502,  // our own: where the file ends when other data follows it
};

enum FieldType : uint16_t { shortType = 3, longType = 4 };

enum Photometric : uint32_t { blackIsZero = 1, rgb = 2, palette = 3 };

constexpr int64_t headerBytes = 8;
constexpr int64_t entryBytes = 12;

// A count of 2 bytes, the entries, and 4 bytes for the offset of the next directory: 9 entries
// take 114 bytes.
int64_t directoryBytes(int64_t entries) { return 2 + entryBytes * entries + 4; }

}  // namespace

const kbs_ClassId& kgr_Tiff::classId() const {
  static const kbs_ClassId& registered = kbs_classByName("kgr_Tiff");
  return registered;
}

// Header, directory, pixels; behind the pixels of an RGB file its three sample sizes.
ksm_OutStream& kgr_Tiff::write(ksm_OutStream& out, const kgr_Bitmap& bitmap) const {
  krt_require(bitmap.pixelType == kgr_BYTE_GRAY || bitmap.pixelType == kgr_LONG_RGB);
  const bool colour = bitmap.pixelType == kgr_LONG_RGB;
  const uint32_t samples = colour ? 3 : 1;
  // Must match the calls of entry below, since the pixel offset follows from it: 8 + 114 = 122 for
  // grey, 8 + 126 = 134 for colour.
  const uint16_t entries = colour ? 10 : 9;
  const uint32_t pixels = uint32_t(headerBytes + directoryBytes(entries));
  const uint32_t pixelBytes = samples * uint32_t(bitmap.width) * uint32_t(bitmap.height);
  const uint32_t end = pixels + pixelBytes;

  out.writeText("II");
  out.writeU16(42);
  out.writeU32(uint32_t(headerBytes));
  out.writeU16(entries);
  // A short goes out as 32 bits too: in little-endian order its value fills the first two bytes of
  // the field, and zeros fill the rest.
  const auto entry = [&out](Tag tag, FieldType type, uint32_t count, uint32_t value) {
    out.writeU16(tag);
    out.writeU16(type);
    out.writeU32(count);
    out.writeU32(value);
  };
  entry(imageWidth, longType, 1, uint32_t(bitmap.width));
  entry(imageLength, longType, 1, uint32_t(bitmap.height));
  // Three shorts take 6 bytes and don't fit the 4-byte field, so a colour file stores the offset
  // of a list behind the pixels.
  entry(bitsPerSample, shortType, samples, colour ? end : 8);
  entry(compression, shortType, 1, 1);
  entry(photometricInterpretation, shortType, 1, colour ? rgb : blackIsZero);
  entry(stripOffsets, longType, 1, pixels);
  if (colour) entry(samplesPerPixel, shortType, 1, samples);
  entry(rowsPerStrip, longType, 1, uint32_t(bitmap.height));
  entry(stripByteCounts, longType, 1, pixelBytes);
  entry(fileLength, longType, 1, colour ? end + 6 : end);
  out.writeU32(0);  // no second picture

  kgr_writeRaster(out, bitmap);
  if (colour)
    for (uint32_t sample = 0; sample < samples; ++sample) out.writeU16(8);
  return out;
}

// Works on a fresh state, so nothing of an earlier read remains. The checks across entries wait
// until the whole directory is read.
ksm_InStream& kgr_Tiff::read(ksm_InStream& in, kgr_Bitmap& bitmap) {
  *this = kgr_Tiff();
  readFile(in);
  for (int64_t at = directoryStart_ + 2; at < directoryEnd_ - 4; at += entryBytes)
    readTag(entryAt(at));

  krt_require(hasWidth_ && hasHeight_ && width_ <= INT32_MAX && height_ <= INT32_MAX);
  krt_require(photometric_ >= blackIsZero && photometric_ <= palette);
  krt_require(planes_ == 1 || photometric_ != rgb);
  // Either list closes a directory that is complete.
  krt_require(photometric_ == palette ? colours_.size() > 0 : hasByteCounts_ && !colours_.size());
  // file_ also counts header and directory, so this only bounds the size of the bitmap; readStrips
  // demands each strip in full.
  kgr_requireRaster(int32_t(width_), int32_t(height_), photometric_ == rgb ? 24 : 8, file_.size());
  bitmap.create(photometric_ == blackIsZero ? kgr_BYTE_GRAY : kgr_LONG_RGB, int32_t(width_),
                int32_t(height_), 2);
  readStrips(bitmap);
  file_.clearArr();
  return in;
}

// Everything in the file, with the directory checked for its extent.
void kgr_Tiff::readFile(ksm_InStream& in) {
  // Each read goes just far enough to tell how long the next must be: 8 bytes, the entry count,
  // the directory, the rest.
  readUpTo(in, headerBytes);
  krt_require(file_[0] == 'I' || file_[0] == 'M');
  bigEndian_ = file_[0] == 'M';
  krt_require(shortAt(2) == 42);
  directoryStart_ = longAt(4);
  krt_require(directoryStart_ >= headerBytes);
  readUpTo(in, directoryStart_ + 2);
  directoryEnd_ = directoryStart_ + directoryBytes(shortAt(directoryStart_));
  readUpTo(in, directoryEnd_);
  krt_require(longAt(directoryEnd_ - 4) == 0);  // a second picture

  int64_t end = file_.size() + in.bytesLeft();
  for (int64_t at = directoryStart_ + 2; at < directoryEnd_ - 4; at += entryBytes)
    if (const Entry entry = entryAt(at); entry.tag == fileLength) {
      // Data behind the picture stays in the stream. A length beyond the end of the stream is cut
      // to what is there.
      end = std::min<int64_t>(end, valueOf(entry));
      break;
    }
  krt_require(end >= directoryEnd_);
  readUpTo(in, end);
}

// Extends file_ to end bytes. The end must not lie before what is already loaded, as the
// difference becomes an unsigned length.
void kgr_Tiff::readUpTo(ksm_InStream& in, int64_t end) {
  const int32_t start = file_.size();
  krt_require(end <= INT32_MAX && end - start <= in.bytesLeft());
  file_.resize(int32_t(end));
  in.readExact(file_.data() + start, 1, uint64_t(end - start));
}

void kgr_Tiff::readTag(const Entry& entry) {
  switch (entry.tag) {
    case imageWidth:
      width_ = valueOf(entry);
      hasWidth_ = true;
      break;
    case imageLength:
      height_ = valueOf(entry);
      hasHeight_ = true;
      break;
    case bitsPerSample: {
      krt_require(entry.count == 1 || entry.count == 3);
      const int64_t values = positionOfValues(entry, 2 * int64_t(entry.count));
      for (int64_t i = 0; i < entry.count; ++i) krt_require(shortAt(values + 2 * i) == 8);
      break;
    }
    case compression:
      krt_require(valueOf(entry) == 1);
      break;
    case photometricInterpretation:
      photometric_ = valueOf(entry);
      break;
    case stripOffsets:
      // readStrips takes the offsets as 4 bytes each, so shorts are refused.
      krt_require(entry.type == longType && entry.count > 0);
      strips_ = entry;
      strips_.position = positionOfValues(entry, 4 * int64_t(entry.count));
      break;
    case rowsPerStrip:
      rowsPerStrip_ = valueOf(entry);
      break;
    case stripByteCounts:
      // The counts themselves aren't used; the length of a strip follows from its rows.
      hasByteCounts_ = true;
      break;
    case planarConfiguration:
      planes_ = valueOf(entry);
      break;
    case colorMap:
      readColours(entry);
      break;
  }
}

// 256 reds, 256 greens, 256 blues, of which the high bytes count.
void kgr_Tiff::readColours(const Entry& entry) {
  krt_require(entry.count == 3 * 256);
  const int64_t values = positionOfValues(entry, 2 * int64_t(entry.count));
  colours_.setSize(256);
  for (int i = 0; i < 256; ++i) {
    // For index 5, red lies at byte 10 of the list, green at 522 and blue at 1034.
    const auto level = [&](int64_t channel) {
      return uint32_t(shortAt(values + 2 * (256 * channel + i)) >> 8);
    };
    colours_[i] = level(0) << 16 | level(1) << 8 | level(2);
  }
}

void kgr_Tiff::readStrips(kgr_Bitmap& bitmap) const {
  if (bitmap.width == 0 || bitmap.height == 0) return;
  const int64_t rowBytes = int64_t(photometric_ == rgb ? 3 : 1) * bitmap.width;
  // Many strips could name the same bytes.
  krt_require(rowsPerStrip_ > 0 && rowBytes * bitmap.height <= file_.size());
  int64_t y = 0;
  for (uint32_t strip = 0; y < bitmap.height; ++strip) {
    krt_require(strip < strips_.count);
    // The last strip may be shorter: 100 rows at 32 a strip give 32, 32, 32 and 4. Without a
    // rowsPerStrip entry, one strip holds them all.
    const int64_t rows = std::min<int64_t>(bitmap.height - y, rowsPerStrip_);
    const uint8_t* bytes =
        file_.data() + checked(longAt(strips_.position + 4 * int64_t(strip)), rows * rowBytes);
    for (const int64_t end = y + rows; y < end; ++y, bytes += rowBytes) {
      if (photometric_ == palette)
        for (int32_t x = 0; x < bitmap.width; ++x)
          bitmap.setPixel(x, int32_t(y), colours_[bytes[x]]);
      else
        kgr_setRasterRow(bitmap, int32_t(y), bytes);
    }
  }
}

kgr_Tiff::Entry kgr_Tiff::entryAt(int64_t position) const {
  return {shortAt(position), shortAt(position + 2), longAt(position + 4), position + 8};
}

uint16_t kgr_Tiff::shortAt(int64_t position) const {
  const uint8_t* bytes = file_.data() + position;
  return uint16_t(bigEndian_ ? bytes[0] << 8 | bytes[1] : bytes[1] << 8 | bytes[0]);
}

uint32_t kgr_Tiff::longAt(int64_t position) const {
  const uint32_t first = shortAt(position);
  const uint32_t second = shortAt(position + 2);
  return bigEndian_ ? first << 16 | second : second << 16 | first;
}

uint32_t kgr_Tiff::valueOf(const Entry& entry) const {
  krt_require(entry.type == shortType || entry.type == longType);
  // TIFF puts a short into the first two bytes of the field in either byte order.
  return entry.type == shortType ? shortAt(entry.position) : longAt(entry.position);
}

int64_t kgr_Tiff::positionOfValues(const Entry& entry, int64_t bytes) const {
  return bytes <= 4 ? entry.position : checked(longAt(entry.position), bytes);
}

int64_t kgr_Tiff::checked(int64_t offset, int64_t bytes) const {
  const int64_t end = offset + bytes;
  // A range that touches the header or the directory is fatal. The sum has 64 bits, so a large
  // offset can't wrap round to a small end.
  krt_require((offset >= headerBytes && end <= directoryStart_) ||
              (offset >= directoryEnd_ && end <= file_.size()));
  return offset;
}

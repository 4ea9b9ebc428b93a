// Picture files as other programs write them, read into bitmaps, and ours as they read them.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <string>
#include <vector>

#include "graphics/bitmap.h"
#include "kernel/basic/string.h"
#include "kernel/runtime/file_in_stream.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "support/expect_fatal.h"
#include "support/test_files.h"
#include "support/warnings.h"

namespace {

// The pictures that the files in tests/data/pictures show, 13 x 5 pixels each.
using Scene = uint32_t (*)(uint32_t x, uint32_t y);
// Each channel stays in its byte for 13 x 5 pixels: red reaches 240, green 200, and blue falls to
// 135. Larger pictures would spill into the neighbours.
uint32_t colours(uint32_t x, uint32_t y) { return 20 * x << 16 | 50 * y << 8 | (255 - 10 * x); }
// Five colours need a palette index of more than two bits. Moving by two per row keeps rows from
// looking alike.
uint32_t five(uint32_t x, uint32_t y) {
  constexpr uint32_t palette[] = {0xFF0000, 0x008000, 0x0A14C8, 0xFFFFFF, 0x010203};
  return palette[(x + 2 * y) % 5];
}
// Columns go in pairs and the pattern shifts with each row, so swapped bits or rows show up.
uint32_t two(uint32_t x, uint32_t y) { return (x / 2 + y) % 2 ? 0x003C82 : 0xFA7800; }
// The last pixel is 19 * 12 + 7 * 4 = 256 and wraps to 0.
uint32_t gray(uint32_t x, uint32_t y) { return (19 * x + 7 * y) & 255; }

kgr_Bitmap bitmapOf(int32_t type, Scene scene, int32_t width = 13, int32_t height = 5) {
  kgr_Bitmap bitmap;
  bitmap.create(type, width, height, 2);
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x) bitmap.setPixel(x, y, scene(uint32_t(x), uint32_t(y)));
  return bitmap;
}

// Sizes are compared first, so that the loop stays inside both bitmaps. Stride and alignment may
// differ. A failed ASSERT leaves only this function; the calling test goes on.
void expectSame(const kgr_Bitmap& bitmap, const kgr_Bitmap& expected) {
  ASSERT_EQ(bitmap.pixelType, expected.pixelType);
  ASSERT_EQ(bitmap.width, expected.width);
  ASSERT_EQ(bitmap.height, expected.height);
  for (int32_t y = 0; y < expected.height; ++y)
    for (int32_t x = 0; x < expected.width; ++x)
      ASSERT_EQ(bitmap.pixel(x, y), expected.pixel(x, y)) << x << ", " << y;
}

// The mode of the stream, not an argument of write(), chooses the file format.
std::string written(const kgr_Bitmap& bitmap, int32_t mode) {
  ksm_MemOutStream out(mode);
  bitmap.write(out);
  return std::string(reinterpret_cast<const char*>(out.data()), size_t(out.size()));
}

kgr_Bitmap readBack(const std::string& bytes, int32_t mode) {
  // A buffer of exactly this size, so that a sanitizer sees a read behind it.
  const std::vector<char> exact(bytes.begin(), bytes.end());
  // The mode is given here rather than detected, so damaged bytes are still treated as the
  // intended format.
  ksm_MemInStream in(exact.data(), exact.size(), mode);
  kgr_Bitmap bitmap;
  bitmap.read(in);
  return bitmap;
}

TEST(PictureFiles, ReadWhatOtherProgramsWrite) {
  // Palette pictures become RGB even with one or four bits a pixel, while gray ones come out as
  // BYTE_GRAY. Big endian TIFF files must give the same pixels as the little endian ones.
  const struct {
    const char* name;
    int32_t type;
    Scene scene;
  } files[] = {
      {"colours-24-imagemagick.bmp", kgr_LONG_RGB, colours},
      {"colours-8-imagemagick.bmp", kgr_LONG_RGB, colours},
      {"five-4-imagemagick.bmp", kgr_LONG_RGB, five},
      {"two-1-netpbm.bmp", kgr_LONG_RGB, two},
      {"grey-8-netpbm.bmp", kgr_BYTE_GRAY, gray},
      {"grey-imagemagick.pgm", kgr_BYTE_GRAY, gray},
      {"colours-imagemagick.ppm", kgr_LONG_RGB, colours},
      {"grey-imagemagick.tif", kgr_BYTE_GRAY, gray},
      {"colours-imagemagick.tif", kgr_LONG_RGB, colours},
      {"colours-palette-imagemagick.tif", kgr_LONG_RGB, colours},
      {"grey-big-endian-libtiff.tif", kgr_BYTE_GRAY, gray},
      {"colours-big-endian-libtiff.tif", kgr_LONG_RGB, colours},
      {"colours-palette-big-endian-libtiff.tif", kgr_LONG_RGB, colours},
      {"colours-strips-libtiff.tif", kgr_LONG_RGB, colours},
  };
  const Warnings warnings;
  for (const auto& file : files) {
    SCOPED_TRACE(file.name);
    // The format is left open here, so finding it is part of the test.
    ksm_FileInStream in(testPath(std::string("data/pictures/") + file.name).c_str(), ksm_DETECT);
    kgr_Bitmap bitmap;
    bitmap.read(in);
    expectSame(bitmap, bitmapOf(file.type, file.scene));
  }
  EXPECT_EQ(warnings.texts.size(), 0u);
}

// Damaged headers may promise gigabytes of pixels; filling them with zeros would take long.
void limitMemory() {
  // The first number in statm is the size of the address space in pages. The limit is that size
  // plus 64 MB, enough for small pictures. It lowers the hard limit as well and can't be taken
  // back without privileges, so it belongs in a child process.
  uint64_t pages = 0;
  std::ifstream("/proc/self/statm") >> pages;
  const rlim_t most = rlim_t(pages * uint64_t(sysconf(_SC_PAGESIZE)) + (1u << 26));
  const rlimit limit = {most, most};
  setrlimit(RLIMIT_AS, &limit);
}

// Whatever the bytes are: a bitmap comes out, or the fatal path ends the read. IDREL_DAMAGES=1000
// makes a long run.
TEST(PictureFiles, SurviveDamage) {
  const char* wanted = std::getenv("IDREL_DAMAGES");
  const uint32_t damages = wanted ? uint32_t(std::atoi(wanted)) : 8;
  for (const auto& file : std::filesystem::directory_iterator(testPath("data/pictures"))) {
    const std::string bytes = readFile(file.path());
    int32_t mode = 0;
    // The + 1 skips the dot of the extension.
    ASSERT_TRUE(ksm_imageFormatOfName(file.path().extension().c_str() + 1, mode));
    for (uint32_t seed = 0; seed < damages; ++seed) {
      // Each damaged file is read in its own process, because the fatal path ends the process and
      // the memory limit must not reach the test itself.
      const pid_t child = fork();
      if (child == 0) {
        if (!std::freopen("/dev/null", "w", stderr)) std::abort();
        limitMemory();
        // The seed alone determines the damage, and a failure prints it, so that one case can be
        // repeated.
        std::mt19937 random(seed);
        std::string damaged = bytes;
        // TIFF files have their directory at the end, the others begin with their header.
        const size_t head = mode == ksm_TIFF ? bytes.size() : std::min<size_t>(bytes.size(), 60);
        // One to four bytes are replaced by values that tend to matter in headers: small counts,
        // sign limits, and the digits, blanks and comment marks of PNM files.
        for (uint32_t n = 1 + random() % 4; n > 0; --n) {
          constexpr uint8_t values[] = {0, 1, 2, 4, 8, 0x7F, 0x80, 0xFF, '0', '9', ' ', '#'};
          damaged[random() % head] = char(values[random() % std::size(values)]);
        }
        // One file in four is also cut short, possibly to nothing.
        if (random() % 4 == 0) damaged.resize(random() % bytes.size());
        const kgr_Bitmap bitmap = readBack(damaged, mode);
        // _exit() skips the exit handlers and destructors that the child has inherited from the
        // test program. Status 2 marks a bitmap whose size doesn't fit its stride and height.
        _exit(bitmap.size() == bitmap.stride * bitmap.height ? 0 : 2);
      }
      int status = 0;
      waitpid(child, &status, 0);
      // Statuses 0 and 1 pass. Status 2 fails, and so does a child ended by a signal.
      EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) < 2) << file.path() << ", " << seed;
    }
  }
}

TEST(PictureFiles, KeepPixelsOfEveryWidth) {
  // The widths 0 to 5 give 24 bit rows of 0 to 15 bytes with every remainder modulo 4, so all
  // lengths of row padding occur in BMP files. Width 0 comes with height 0, an empty picture.
  for (const int32_t mode : {ksm_TIFF, ksm_BMP, ksm_PGM, ksm_PPM})
    for (int32_t width = 0; width < 6; ++width)
      for (const int32_t type : {kgr_BYTE_GRAY, kgr_LONG_RGB}) {
        // PPM is left out for gray and PGM for colours; TIFF and BMP take both.
        if (mode == (type == kgr_BYTE_GRAY ? ksm_PPM : ksm_PGM)) continue;
        SCOPED_TRACE(testing::Message() << mode << " " << width);
        const kgr_Bitmap bitmap =
            bitmapOf(type, type == kgr_BYTE_GRAY ? gray : colours, width, width ? 3 : 0);
        expectSame(readBack(written(bitmap, mode), mode), bitmap);
      }
}

// The other programs' view of our files.
TEST(PictureFiles, OpenInOtherPrograms) {
  const struct {
    int32_t mode, type;
    const char* command;  // to a raw PPM or PGM
  } cases[] = {
      {ksm_BMP, kgr_BYTE_GRAY, "bmptopnm %s"},   {ksm_BMP, kgr_LONG_RGB, "bmptopnm %s"},
      {ksm_TIFF, kgr_BYTE_GRAY, "tifftopnm %s"}, {ksm_TIFF, kgr_LONG_RGB, "tifftopnm %s"},
      {ksm_PGM, kgr_BYTE_GRAY, "pnmtopnm %s"},   {ksm_PPM, kgr_LONG_RGB, "pnmtopnm %s"},
  };
  // The process id keeps test runs at the same time from using one another's file.
  const std::string name = testing::TempDir() + "picture" + std::to_string(getpid());
  for (const auto& c : cases) {
    SCOPED_TRACE(c.command);
    const bool isGray = c.type == kgr_BYTE_GRAY;
    const kgr_Bitmap bitmap = bitmapOf(c.type, isGray ? gray : colours);
    writeFile(name, written(bitmap, c.mode));
    // The name replaces %s in the command, after the redirection that silences the program's
    // messages has been added.
    const krt_String command =
        krt_String().format((std::string(c.command) + " 2>/dev/null").c_str(), name.c_str());
    FILE* pipe = popen(command.c_str(), "r");
    std::string output;
    // fgetc() returns an int, so that a byte 0xFF differs from EOF. All output is read before
    // pclose() waits for the program; otherwise a full pipe could stop it.
    for (int byte; (byte = fgetc(pipe)) != EOF;) output += char(byte);
    EXPECT_EQ(pclose(pipe), 0);
    // The programs' output is raw PGM or PPM and goes through our own reader, so a fault there
    // fails this test too.
    expectSame(readBack(output, isGray ? ksm_PGM : ksm_PPM), bitmap);
  }
  std::remove(name.c_str());
}

// Little endian, whatever the machine. Bytes after the fourth are zeros, because a shift by 32 or
// more is undefined; this also makes number(0, 16) a run of zeros.
std::string number(uint32_t value, int bytes) {
  std::string text;
  for (int i = 0; i < bytes; ++i) text += i < 4 ? char(value >> 8 * i) : 0;
  return text;
}

// Gives 54 bytes: 14 of file header and 40 of picture header. Tests patch fields by position: 14
// is the header size, 26 the planes, 30 the compression. File size and resolution stay 0.
std::string bmpHeader(int32_t width, int32_t height, int bits, uint32_t coloursUsed,
                      uint32_t offset) {
  return "BM" + number(0, 8) + number(offset, 4) + number(40, 4) + number(uint32_t(width), 4) +
         number(uint32_t(height), 4) + number(1, 2) + number(uint32_t(bits), 2) + number(0, 16) +
         number(coloursUsed, 4) + number(0, 4);
}

TEST(BmpFiles, ReadShortPalettesAndGaps) {
  const std::string palette = number(0x112233, 4) + number(0x445566, 4) + number(0x778899, 4);
  // The palette has 3 entries instead of 256, and five bytes lie between it and the pixels, so the
  // reader must go by the colour count and the offset. The row is the indices 0, 1, 2 and one
  // padding byte. Palette entries have blue first, which number() produces from 0xRRGGBB.
  const kgr_Bitmap bitmap = readBack(
      bmpHeader(3, 1, 8, 3, 54 + 12 + 5) + palette + "?????" + number(0x020100, 4), ksm_BMP);
  EXPECT_EQ(bitmap.pixel(0, 0), 0x112233u);
  EXPECT_EQ(bitmap.pixel(1, 0), 0x445566u);
  EXPECT_EQ(bitmap.pixel(2, 0), 0x778899u);
}

TEST(BmpFiles, WarnAndKeepTheBitmap) {
  std::string noBmp = bmpHeader(1, 1, 24, 0, 54);
  // Each of these files has one wrong field: the signature, the header size, the number of planes
  // or the compression.
  noBmp[1] = 'A';
  std::string longHeader = bmpHeader(1, 1, 24, 0, 54);
  longHeader[14] = 124;
  std::string planes = bmpHeader(1, 1, 24, 0, 54);
  planes[26] = 3;
  std::string compressed = bmpHeader(1, 1, 24, 0, 54);
  compressed[30] = 1;
  for (const std::string& file :
       {noBmp, longHeader, planes, compressed, bmpHeader(2, -1, 24, 0, 54),
        bmpHeader(-2, 1, 24, 0, 54), bmpHeader(65536, 65536, 24, 0, 54)}) {
    const Warnings warnings;
    // Filled beforehand, to show that a refused file leaves type, size and pixels alone.
    // readBack() would start with an empty bitmap.
    kgr_Bitmap bitmap = bitmapOf(kgr_BYTE_GRAY, gray);
    ksm_MemInStream in(file.data(), file.size(), ksm_BMP);
    bitmap.read(in);
    EXPECT_EQ(warnings.texts.size(), 1u);
    expectSame(bitmap, bitmapOf(kgr_BYTE_GRAY, gray));
  }
}

// The bytes of an older picture in the bitmap must not show through.
TEST(PictureFiles, FillMissingRowsWithZeros) {
  // The pixels there are stay: one byte fills a gray pixel, or just the red of a colour. Pictures
  // of 32 bits a pixel aren't read, so their data doesn't show and the bitmap is all zeros.
  const struct {
    std::string file;
    int32_t mode;
    uint32_t first;
  } cases[] = {{"P5 2 2 255\nA", ksm_PGM, 'A'},
               {"P6 2 2 255\nA", ksm_PPM, 0x410000},
               {bmpHeader(2, 2, 24, 0, 54), ksm_BMP, 0},
               {bmpHeader(2, 2, 32, 0, 54) + std::string(16, 'x'), ksm_BMP, 0}};
  for (const auto& c : cases) {
    const Warnings warnings;
    // Larger than the new picture and full of nonzero pixels, so old memory would be noticed.
    kgr_Bitmap bitmap = bitmapOf(kgr_LONG_RGB, colours);
    ksm_MemInStream in(c.file.data(), c.file.size(), c.mode);
    bitmap.read(in);
    EXPECT_EQ(warnings.texts.size(), 1u);
    EXPECT_EQ(bitmap.pixel(0, 0), c.first);
    EXPECT_EQ(bitmap.pixel(1, 0) | bitmap.pixel(0, 1) | bitmap.pixel(1, 1), 0u);
  }
}

TEST(PnmFiles, ReadHeaders) {
  // Allowed are a small p, any line ending, comments, and a maximum of 65535. The last letter is
  // the last pixel, so a header read one byte too far or too short is noticed.
  for (const char* header : {"P5 6 1 255\n", "p5\n6 1\n255\n", "P5\r\n6 1\r\n255\r\n",
                             "P5 6 1 255\r", "P5\n# a note\n6 1 65535\n"})
    EXPECT_EQ(readBack(std::string(header) + "abcdef", ksm_PGM).pixel(5, 0), uint32_t('f'))
        << header;
  // A comment may even split a number: the digits 1 and 0 around it make the width 10.
  EXPECT_EQ(readBack("P5 1# more\n0 1 255\n0123456789", ksm_PGM).width, 10);
  // These have one byte a sample, whatever follows the pixels.
  EXPECT_EQ(readBack("P5 1 1 255\nabcd", ksm_PGM).pixel(0, 0), uint32_t('a'));
  // A maximum of 65535 would suggest two bytes a sample, yet the three bytes abc are the whole
  // pixel.
  EXPECT_EQ(readBack("P6 1 1 65535\nabc\r\n", ksm_PPM).pixel(0, 0), 0x616263u);
  EXPECT_EQ(readBack("P5 3 0 65535\n", ksm_PGM).width, 3);
}

TEST(PictureFiles, RefuseWhatTheyCannotRead) {
  std::string tiff = written(bitmapOf(kgr_BYTE_GRAY, gray), ksm_TIFF);
  // Overwrites the value of a directory entry. Entries have 12 bytes and start at byte 10, behind
  // the 8 byte header and the 2 byte count; the value is the last 4 bytes.
  const auto patched = [&](int entry, uint32_t value) {
    std::string file = tiff;
    return file.replace(size_t(10 + 12 * entry + 8), 4, number(value, 4));
  };
  // Changes the tag, the first 2 bytes of an entry, which makes the original field missing.
  const auto retagged = [&](int entry, uint32_t tag) {
    std::string file = tiff;
    return file.replace(size_t(10 + 12 * entry), 2, number(tag, 2));
  };
  std::string withAlpha = patched(2, 0x00080008);  // two samples of 8 bits
  // The count of the entry must become 2 as well, to match the two values.
  withAlpha[10 + 12 * 2 + 4] = 2;
  std::string twoPictures = tiff;
  // Behind the nine entries is the offset of the next directory. Any number but 0 announces
  // another picture.
  twoPictures[10 + 12 * 9] = 8;
  std::string separatePlanes = written(bitmapOf(kgr_LONG_RGB, colours), ksm_TIFF);
  // Turns entry 9 of the colour file into the planar configuration with value 2, which stores each
  // channel by itself.
  separatePlanes.replace(10 + 12 * 9, 2, number(284, 2)).replace(10 + 12 * 9 + 8, 4, number(2, 4));
  // 100 strips name the same rows.
  std::string crowd = tiff;
  const auto patch = [&crowd](int entry, int at, uint32_t value) {
    crowd.replace(size_t(10 + 12 * entry + at), 4, number(value, 4));
  };
  const uint32_t rows = readBack(tiff, ksm_TIFF).height;
  // The picture claims 500 rows. Entry 5 now lists 100 strip offsets placed at the old end of the
  // file, and entry 8 gets the new length, 400 bytes more.
  patch(1, 8, 100 * rows);
  patch(5, 4, 100);
  patch(5, 8, uint32_t(tiff.size()));
  patch(8, 8, uint32_t(tiff.size() + 400));
  // Each offset is the first byte after the directory.
  for (int strip = 0; strip < 100; ++strip) crowd += number(10 + 12 * 9 + 4, 4);
  // The PGM width 4294967297 is 2 to the power of 32 plus 1 and would pass for 1 if it were cut to
  // 32 bits.
  const struct {
    std::string file;
    int32_t mode;
  } cases[] = {
      {crowd, ksm_TIFF},
      {withAlpha, ksm_TIFF},
      {twoPictures, ksm_TIFF},
      {separatePlanes, ksm_TIFF},
      {"P5", ksm_PGM},
      {"P5 12", ksm_PGM},
      {"P5 12 x 255\n", ksm_PGM},
      {"P5 4294967297 1 255\na", ksm_PGM},
      {"P6 1 1 255\nabc", ksm_PGM},
      {"P6 268435469 0 255\n", ksm_PPM},  // no pixels, but a row of 800 MB
      {bmpHeader(268435469, 0, 24, 0, 54), ksm_BMP},
      {"BM", ksm_BMP},
      {tiff.substr(0, tiff.size() - 1), ksm_TIFF},
      {tiff.substr(0, 60), ksm_TIFF},
      {patched(0, 14), ksm_TIFF},  // wider than its pixels
      {patched(0, 0x80000000), ksm_TIFF},
      {patched(2, 16), ksm_TIFF},   // bits of a sample
      {patched(3, 5), ksm_TIFF},    // compressed
      {patched(4, 0), ksm_TIFF},    // white is zero
      {patched(5, 123), ksm_TIFF},  // pixels beyond the end
      {patched(5, 0xFFFFFFFF), ksm_TIFF},
      {patched(5, 20), ksm_TIFF},    // pixels in the directory
      {patched(6, 0), ksm_TIFF},     // no rows in a strip
      {patched(6, 4), ksm_TIFF},     // a row that no strip holds
      {retagged(0, 300), ksm_TIFF},  // no width
      {retagged(5, 300), ksm_TIFF},  // no strips
      {retagged(7, 300), ksm_TIFF},  // no byte counts
      {"", ksm_JPEG},
      {"", ksm_BINARY_4},
  };
  for (size_t i = 0; i < std::size(cases); ++i)
    EXPECT_FATAL(readBack(cases[i].file + "", cases[i].mode)) << i;
  // Writing refuses what the formats can't hold here: alpha in TIFF and PPM, and bit masks in BMP.
  EXPECT_FATAL(written(bitmapOf(kgr_LONG_ARGB, colours), ksm_TIFF));
  EXPECT_FATAL(written(bitmapOf(kgr_LONG_ARGB, colours), ksm_PPM));
  EXPECT_FATAL(written(bitmapOf(kgr_BIT_MASK, gray), ksm_BMP));
}

TEST(TiffFiles, TakeOneStripForAllRows) {
  std::string file = written(bitmapOf(kgr_BYTE_GRAY, gray), ksm_TIFF);
  // Entry 6 is the number of rows in a strip. The largest value means that one strip holds the
  // whole picture, so it must not be multiplied or compared as a signed number.
  file.replace(10 + 12 * 6 + 8, 4, "\xFF\xFF\xFF\xFF");
  expectSame(readBack(file, ksm_TIFF), bitmapOf(kgr_BYTE_GRAY, gray));
}

TEST(TiffFiles, EndWhereTheySay) {
  // Reading stops at the picture's own end and leaves the stream at the byte after it, so that
  // other data can follow in the same stream.
  const std::string file = written(bitmapOf(kgr_LONG_RGB, colours), ksm_TIFF) + "next";
  ksm_MemInStream in(file.data(), file.size(), ksm_TIFF);
  kgr_Bitmap bitmap;
  bitmap.read(in);
  EXPECT_EQ(in.get(), 'n');
}

TEST(BitmapForms, WriteText) {
  const kgr_Bitmap bitmap = bitmapOf(kgr_BYTE_GRAY, gray, 2, 2);
  EXPECT_EQ(written(bitmap, ksm_TEXT),
            "kgr_Bitmap version = 1.00 \n"
            "width =              2\n"
            "height =             2\n"
            "pixel type =         kgr_BYTE_GRAY\n"
            "alignment exponent = 2\n"
            "array =              0 19 \n7 26 \n");
  // Five numbers of 4 bytes each come first, then two rows of 4 bytes: the padding is written too.
  EXPECT_EQ(written(bitmap, ksm_BINARY).size(), 20u + 8u);
}

TEST(BitmapForms, KeepEveryPixelType) {
  for (const int32_t mode : {ksm_TEXT, ksm_BINARY})
    for (int32_t type = kgr_BIT_MASK; type <= kgr_LONG_ARGB; ++type) {
      // Odd columns have a clear top bit and even ones may have it set, so both signs occur in
      // wide pixels. Narrow types cut the value in setPixel, which affects both sides of the
      // comparison alike.
      const kgr_Bitmap bitmap = bitmapOf(type, [](uint32_t x, uint32_t y) {
        return (x * 0x9E3779B9u + y * 0x85EBCA6Bu) >> (x & 1);
      });
      expectSame(readBack(written(bitmap, mode), mode), bitmap);
    }
}

TEST(BitmapForms, RefuseDamagedData) {
  const std::string head =
      "kgr_Bitmap version = 1.00\nwidth = 2 height = 2 pixel type = kgr_BYTE_GRAY\n"
      "alignment exponent = 2 array = ";
  // The head alone is valid, as this read shows, so the next failure comes from the missing fourth
  // value.
  EXPECT_EQ(readBack(head + "1 2 3 4", ksm_TEXT).pixel(1, 1), 4u);
  EXPECT_FATAL(readBack(head + "1 2 3 ", ksm_TEXT));
  EXPECT_FATAL(readBack("kgr_Bitmap version = 1.01", ksm_TEXT));
  const std::string binary = written(bitmapOf(kgr_LONG_RGB, colours), ksm_BINARY);
  EXPECT_FATAL(readBack(binary.substr(0, binary.size() - 1), ksm_BINARY));
  // The five numbers of the binary form: version 1.00 as 100, width, height, pixel type and
  // exponent. 65536 x 65536 is 2 to the power of 32 pixels, which becomes 0 in 32 bits and must
  // not pass as a small picture.
  EXPECT_FATAL(
      readBack(number(100, 4) + number(65536, 4) + number(65536, 4) + number(4, 4) + number(2, 4),
               ksm_BINARY));
}

}  // namespace

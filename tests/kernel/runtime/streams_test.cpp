/*
 * Drives the input and output streams for files, memory and proxies through reading, seeking, mode
 * detection, number parsing and failing writes. The input streams take long pseudo-random walks
 * next to a plain string that serves as the model. Smaller tables fix the exact text forms and the
 * place where each reader stops. The death tests expect a fatal end where data cannot be read or
 * stored, with a replaced close function simulating a late write error.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <cmath>
#include <filesystem>
#include <string>

#include "kernel/basic/float_arr.h"
#include "kernel/basic/random.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/file_in_stream.h"
#include "kernel/runtime/file_out_stream.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "kernel/runtime/proxy_streams.h"
#include "support/expect_fatal.h"
#include "support/test_files.h"

// Stands in for the system's close, which on network drives reports that data are lost.
static bool closingFails = false;
// This definition serves the whole test program. The descriptor is really closed through the
// system call, so a simulated failure leaks nothing: only the result and errno are changed.
extern "C" int close(int fd) {
  const int result = int(::syscall(SYS_close, fd));
  if (!closingFails) return result;
  errno = EDQUOT;
  return -1;
}

namespace {

// The process id keeps test programs that run at the same time from sharing files.
std::string temporary(const std::string& name) {
  return testing::TempDir() + "streams_" + std::to_string(::getpid()) + "_" + name;
}

// Starts from the same state each time, so a failure at some step comes back at that step on the
// next run.
class Dice {
 public:
  // The unsigned 32-bit state is widened before the remainder is taken, so the result lies between
  // 0 and n - 1. n must be above zero.
  int64_t below(int64_t n) { return int64_t(state_ = kbs_nextRandom(state_)) % n; }

 private:
  uint32_t state_ = 1;
};

// Any walk through a stream must meet the same bytes as a walk through the plain text.
void walk(ksm_InStream& in, const std::string& data) {
  const int64_t size = int64_t(data.size());
  // The model's position. A seek may put it beyond the end, but nothing moves it below zero.
  int64_t position = 0;
  Dice dice;
  std::string buffer(40000, 0);
  for (int step = 0; step < 20000; ++step) {
    // About one request in four may be as long as 16384 bytes, while the others stay below 20, so
    // both large steps and many small ones in a row occur.
    const int64_t length = dice.below(4) == 0 ? dice.below(16385) : dice.below(20);
    // Clamped because the position may lie beyond the end, where nothing is left to read.
    const int64_t left = std::max<int64_t>(0, size - position);
    switch (dice.below(7)) {
      case 0:
        ASSERT_EQ(in.get(), left > 0 ? uint8_t(data[size_t(position)]) : 0);
        // Adds one only if a byte was there: at the end get gives 0 and does not move.
        position += left > 0;
        break;
      case 1:
        ASSERT_EQ(in.peek(), left > 0 ? uint8_t(data[size_t(position)]) : 0);
        break;
      case 2:
        for (int64_t i = dice.below(40); i > 0; --i) {
          // At the start of the data unget has no effect, and the model stops at zero likewise.
          in.unget();
          position = std::max<int64_t>(0, position - 1);
        }
        break;
      case 3:
      case 4: {
        const bool moves = dice.below(2) == 0;
        // A moving read asks for up to 32768 bytes and a peek for up to 16384, so both fit the
        // buffer of 40000.
        const int64_t wanted = moves ? 2 * length : length;
        const int64_t got = std::min(wanted, left);
        ASSERT_EQ(int64_t(moves ? in.readBytes(buffer.data(), uint64_t(wanted))
                                : in.peekBytes(buffer.data(), uint64_t(wanted))),
                  got);
        // std::string::compare throws when its start is beyond the end of the string, hence the
        // smaller of position and size.
        ASSERT_EQ(
            buffer.compare(0, size_t(got), data, size_t(std::min(position, size)), size_t(got)), 0);
        if (moves) position += got;
        break;
      }
      case 5: {
        const int whence = int(dice.below(3));
        // whence counts from the start for 0, from the current position for 1 and from the end for
        // 2.
        const int64_t origin = whence == 0 ? 0 : whence == 1 ? position : size;
        // One seek in three goes back by up to 49 bytes from its origin. The others choose a
        // target up to 19 bytes past the end and subtract the origin: with 100 bytes, whence 2 and
        // target 110 the offset is 10.
        const int64_t offset =
            dice.below(3) == 0 ? -dice.below(50) : dice.below(size + 20) - origin;
        // A target before the start ends at zero, while one past the end is kept.
        position = std::max<int64_t>(0, origin + offset);
        ASSERT_EQ(in.seek(offset, whence), position);
        break;
      }
      default:
        ASSERT_EQ(in.eof(), position >= size);
        ASSERT_EQ(in.bytesLeft(), std::max<int64_t>(0, size - position));
    }
    // Checked after every kind of step, since a peek that moved the stream would otherwise show
    // only later.
    ASSERT_EQ(in.tell(), position) << "step " << step;
  }
}

TEST(InStreams, GiveTheSameBytesOnAnyWalk) {
  std::string data(40000, 0);
  Dice dice;
  for (char& c : data) c = char(dice.below(256));
  // 16384 is the longest peek that walk makes, so the sizes around it let one request take the
  // whole data or leave a single byte.
  for (const size_t size : {40000, 16385, 16384, 100, 1}) {
    // Failures are reported from inside walk, which does not know which part it was given. An
    // ASSERT there leaves walk only, so the remaining streams are still tried.
    SCOPED_TRACE(size);
    const std::string part = data.substr(0, size);
    const std::string path = temporary("walk");
    writeFile(path, part);
    ksm_FileInStream file(path.c_str(), ksm_BINARY);
    walk(file, part);
    ksm_MemInStream memory(part.data(), part.size(), ksm_BINARY);
    walk(memory, part);
    // The proxy reads through its target, so it must pass the same walk as the file itself.
    ksm_ProxyInStream proxy;
    proxy.target = krt_new<ksm_FileInStream>(path.c_str(), ksm_BINARY);
    walk(proxy, part);
    std::filesystem::remove(path);
  }
}

TEST(InStreams, AssignmentKeepsTheSource) {
  const std::string path = temporary("assigned");
  writeFile(path, "ab");
  ksm_FileInStream a(path.c_str(), ksm_TEXT);
  ksm_FileInStream b;
  a.settings = 7;
  // Only the settings go over. The file stays with a, and b is still without one afterwards; the
  // same holds for the target of a proxy.
  b = a;
  EXPECT_EQ(b.settings, 7u);
  EXPECT_FALSE(b.isOpen());
  ksm_ProxyInStream first, second;
  first.target = krt_new<ksm_MemInStream>("x", 1, ksm_TEXT);
  second = first;
  EXPECT_FALSE(second.isOpen());
  std::filesystem::remove(path);
}

TEST(InStreams, ModeIsFoundFromNameAndFirstBytes) {
  // Strings with a zero byte are given with their length, as they would end at that byte
  // otherwise. The name counts first: "a.TIFF" is taken as TIFF although it holds just an x. Then
  // the first bytes decide: seven bytes from BM to a closing zero make a BMP, six do not.
  const struct {
    const char* name;
    std::string bytes;
    int32_t mode;
    bool oldForm;
  } cases[] = {
      {"a.txt", "", ksm_TEXT, false},         {"a.txt", "kbs_IntObj 5", ksm_TEXT, false},
      {"a.TIFF", "x", ksm_TIFF, false},       {"a.tiffxx", "x", ksm_TEXT, false},
      {"a", {"\0\3", 2}, ksm_BINARY, false},  {"a", {"\0\0", 2}, 0, false},
      {"a", "\1", ksm_BINARY, true},          {"a", "\2", ksm_BINARY_4, true},
      {"a", "\3", ksm_BINARY_5, true},        {"a", {"II*\0", 4}, ksm_TIFF, false},
      {"a", "II*\1", ksm_TEXT, false},        {"a", {"MM\0*", 4}, ksm_TIFF, false},
      {"a", {"BMabcd\0", 7}, ksm_BMP, false}, {"a", {"BMabc\0", 6}, ksm_TEXT, false},
  };
  for (const auto& c : cases) {
    const std::string path = temporary(c.name);
    writeFile(path, c.bytes);
    ksm_FileInStream in(path.c_str(), ksm_DETECT);
    EXPECT_EQ(in.mode, c.mode) << c.name << " " << c.bytes;
    EXPECT_EQ(in.oldForm, c.oldForm) << c.name << " " << c.bytes;
    // Detection looks at the first bytes without using them up, so reading still begins at the
    // start.
    EXPECT_EQ(in.tell(), 0);
    std::filesystem::remove(path);
  }
}

TEST(InStreams, DirectoryOfTheName) {
  const struct {
    const char* name;
    const char* directory;
  } cases[] = {{"a/b/c", "a/b"}, {"a\\f", "a"}, {"D:/x", "D:/"}, {"D:x", "D:"}, {"x", ""}};
  const auto here = std::filesystem::current_path();
  const std::string folder = temporary("names");
  std::filesystem::create_directories(folder + "/a/b");
  std::filesystem::create_directories(folder + "/D:");
  // The names in the table are relative, so the test works inside its own folder. It has to go
  // back before that folder is removed.
  std::filesystem::current_path(folder);
  for (const auto& c : cases) {
    ksm_FileOutStream out;
    // Opening for output creates the file that the input stream opens next.
    out.open(c.name, ksm_TEXT, true);
    EXPECT_STREQ(out.directoryName(), c.directory) << c.name;
    const ksm_FileInStream in(c.name, ksm_TEXT);
    // For a name without a folder the input stream answers "." where the output stream answers an
    // empty string.
    EXPECT_STREQ(in.directoryName(), c.directory[0] ? c.directory : ".") << c.name;
  }
  std::filesystem::current_path(here);
  std::filesystem::remove_all(folder);
}

TEST(TextReads, Numbers) {
  // A blank after the exponent's e is accepted, so "1.5e 3" is 1500. Hexadecimal numbers have no
  // fraction: "0x10.5" gives 16 and leaves ".5". Where no number begins, as in "inf", the value is
  // 0 and nothing is used up.
  const struct {
    const char* text;
    double value;
    const char* rest;  // what the next reader finds
  } cases[] = {
      {" # note\n 42 ", 42, " "},
      {"1.5e3;", 1500, ";"},
      {"1.5e 3;", 1500, ";"},
      {"-.25;", -0.25, ";"},
      {"7.;", 7, ";"},
      {"0x10.5", 16, ".5"},
      {"-0X1f ", -31, " "},
      {"1e-05,", 1e-05, ","},
      {"1.25", 1.25, ""},
      {"12abc", 12, "abc"},
      {"inf", 0, "inf"},
      {"2.71828182845904523536 ", 2.718281828459045, " "},
      {"100000000000000000000000 ", 1e23, " "},
      {"1e999 ", HUGE_VAL, " "},
      {"", 0, ""},
  };
  for (const auto& c : cases) {
    ksm_MemInStream in(c.text, std::strlen(c.text), ksm_TEXT);
    double value;
    in.readDouble(value);
    EXPECT_DOUBLE_EQ(value, c.value) << c.text;
    // tell serves as an index into the text, which shows that the reader took no character beyond
    // the number.
    EXPECT_EQ(std::string(c.text + in.tell()), c.rest) << c.text;
  }
}

TEST(TextReads, NumbersDoNotDependOnWhatFollows) {
  Dice dice;
  for (int i = 0; i < 20000; ++i) {
    char text[64];
    // A whole number of at most 2^29 in size, scaled by a power of two from -60 to 19, so that
    // plain and exponent forms both occur.
    const double value =
        std::ldexp(double(dice.below(1 << 30)) - (1 << 29), int(dice.below(80)) - 60);
    std::snprintf(text, sizeof text, i % 2 ? "%g" : "%.12g", value);
    const std::string followed = std::string(text) + ",";
    double alone;
    double quick;
    // The same digits end once at the end of the data and once at a comma. Both must give exactly
    // the same double, while strtod has to agree only within a small relative error.
    ksm_MemInStream(text, std::strlen(text), ksm_TEXT).readDouble(alone);
    ksm_MemInStream(followed.data(), followed.size(), ksm_TEXT).readDouble(quick);
    ASSERT_EQ(alone, quick) << text;
    ASSERT_NEAR(alone, std::strtod(text, nullptr), 3e-15 * std::fabs(alone)) << text;
  }
}

TEST(TextReads, Integers) {
  // The value argument is there for its type, which must fit the reader. The result holds the
  // number read and the text left behind it.
  const auto read = [](const std::string& text, auto value, auto reader) {
    ksm_MemInStream in(text.data(), text.size(), ksm_TEXT);
    (in.*reader)(value);
    return std::pair(int64_t(value), text.substr(size_t(in.tell())));
  };
  using Result = std::pair<int64_t, std::string>;
  EXPECT_EQ(read("-0x1F ", int32_t(), &ksm_InStream::readI32), Result(-31, " "));
  EXPECT_EQ(read("+ 5", int32_t(), &ksm_InStream::readI32), Result(0, " 5"));
  // Numbers too large for the type wrap: 4294967295 becomes -1, and 300 as a byte becomes 300 -
  // 256 = 44.
  EXPECT_EQ(read("4294967295", int32_t(), &ksm_InStream::readI32), Result(-1, ""));
  EXPECT_EQ(read("300", uint8_t(), &ksm_InStream::readU8), Result(44, ""));
  // An unsigned reader uses up the minus sign but no digit, so the value is 0 and the 5 remains.
  EXPECT_EQ(read("-5", uint8_t(), &ksm_InStream::readU8), Result(0, "5"));
  EXPECT_EQ(read("0X80000000", uint32_t(), &ksm_InStream::readU32), Result(0x80000000, ""));
  // One zero byte straight after the number is taken with it.
  EXPECT_EQ(read(std::string("7\0x", 3), int32_t(), &ksm_InStream::readI32), Result(7, "x"));
}

TEST(TextReads, KeywordsAndWords) {
  const std::string text = " # c\n end_of_lists";
  ksm_MemInStream in(text.data(), text.size(), ksm_TEXT);
  EXPECT_TRUE(in.peekKeyword("end_of_list"));
  // Blanks and the note are skipped for good, even by a peek: the keyword begins at offset 6.
  EXPECT_EQ(in.tell(), 6);
  // The two blanks at the end of the keyword do not match the s, and the stream goes back to
  // offset 6.
  EXPECT_FALSE(in.acceptKeyword("end_of_list  "));
  EXPECT_EQ(in.tell(), 6);
  // A keyword matches as a mere beginning of a longer word, so the s is left for the next reader.
  EXPECT_TRUE(in.acceptKeyword("end_of_list"));
  EXPECT_EQ(in.get(), 's');
  // At the end nothing is pushed back that was never read.
  EXPECT_FALSE(in.acceptKeyword("s"));
  char word[8];
  in.peekWord(word, sizeof word, " ");
  EXPECT_STREQ(word, "");
  EXPECT_TRUE(in.eof());
  ksm_MemInStream words("abcdef", 6, ksm_TEXT);
  // The size counts the closing zero, so 4 leaves room for three letters and d stays in the
  // stream.
  words.readWord(word, 4, " ");
  EXPECT_STREQ(word, "abc");
  EXPECT_EQ(words.get(), 'd');
}

TEST(TextReadsDeathTest, WhatCannotBeRead) {
  const auto text = [](const char* data) {
    return krt_new<ksm_MemInStream>(data, std::strlen(data), ksm_TEXT);
  };
  bool flag;
  int32_t number;
  // Truth values are read with regard to case.
  EXPECT_FATAL(text("True")->readBool(flag));
  EXPECT_FATAL(text("")->readBool(flag));
  // Blanks within a keyword count too: two in the data do not match one in the keyword.
  EXPECT_FATAL(text("version  =")->expectKeyword("version ="));
  // A binary 32-bit number needs four bytes, and there are three.
  EXPECT_FATAL(ksm_MemInStream("abc", 3, ksm_BINARY).readI32(number));
  EXPECT_FATAL(text("-1")->readCount(1));
  // A count of 1000 is refused when only six characters follow it.
  EXPECT_FATAL(text("1000 ( 1 )")->readCount(1));
}

TEST(OutStreams, TextAndBinaryForms) {
  const auto written = [](int32_t mode, auto writer, auto value) {
    ksm_MemOutStream out(mode);
    (out.*writer)(value);
    // Built with its size, so that zero bytes in binary forms do not cut the string short.
    return std::string(reinterpret_cast<char*>(out.data()), size_t(out.size()));
  };
  using Out = ksm_OutStream;
  EXPECT_EQ(written(ksm_TEXT, &Out::writeI32, -5), "-5");
  // Modes other than text write the bytes of the number, the lowest first.
  EXPECT_EQ(written(ksm_JPEG, &Out::writeI32, -5), "\xfb\xff\xff\xff");
  EXPECT_EQ(written(ksm_TEXT, &Out::writeHex32, 255u), "0XFF");
  EXPECT_EQ(written(ksm_TEXT, &Out::writeHex32, 0u), "0X0");
  EXPECT_EQ(written(ksm_TEXT, &Out::writeFloat, 0.1234567f), "0.123457");
  EXPECT_EQ(written(ksm_TEXT, &Out::writeDouble, 1e20), "1e+20");
  EXPECT_EQ(written(ksm_TEXT, &Out::writeU8, uint8_t(200)), "200");
  EXPECT_EQ(written(ksm_TEXT, &Out::writeI8, int8_t(-1)), "-1");
  EXPECT_EQ(written(ksm_BINARY, &Out::writeBool, true), "\1");
  EXPECT_EQ(written(ksm_TEXT, &Out::writeBool, false), "false");
}

TEST(OutStreams, FileKeepsWhatIsNotOverwritten) {
  const std::string path = temporary("out");
  writeFile(path, std::string(100, 'x'));
  const std::string block(16385, 'b');
  {
    ksm_FileOutStream out;
    // With false the old contents stay, so bytes that are not written over must survive.
    out.open(path.c_str(), ksm_BINARY, false);
    out.writeExact("0123456789", 1, 10);
    EXPECT_EQ(out.seek(2, 0), 2);
    out.writeExact("ab", 1, 2);
    EXPECT_EQ(out.seek(0, 2), 100);
    out.writeExact(block.data(), 1, block.size());
    // Of the 16385 new bytes one block of 16384 has reached the file. The last byte follows when
    // the stream is destroyed, which is why the stream has a scope of its own.
    EXPECT_EQ(std::filesystem::file_size(path), 100 + 16384u);
  }
  EXPECT_EQ(readFile(path), "01ab456789" + std::string(90, 'x') + block);
  kbs_IntObj(5).writeToFile(path.c_str(), ksm_TEXT);  // replaces the longer file
  EXPECT_EQ(readFile(path), "kbs_IntObj 5 ");
  std::filesystem::remove(path);
}

// Files may hold the templates of persons.
TEST(OutStreams, NewFilesAreForTheirOwnerOnly) {
  const std::string path = temporary("private");
  // With an empty mask the permissions seen are the ones that the stream itself asks for.
  const mode_t before = ::umask(0);
  kbs_IntObj(5).writeToFile(path.c_str(), ksm_BINARY);
  ::umask(before);
  using std::filesystem::perms;
  EXPECT_EQ(std::filesystem::status(path).permissions(), perms::owner_read | perms::owner_write);
  std::filesystem::remove(path);
}

TEST(OutStreamsDeathTest, WhatCannotBeStored) {
  kbs_FloatArr array(10);
  // On Linux every write to this device fails for lack of space.
  EXPECT_FATAL(array.writeToFile("/dev/full", ksm_BINARY));
  EXPECT_FATAL(array.writeToFile("/no/such/folder/x", ksm_BINARY));
  const std::string path = temporary("quota");
  const auto writeBeyondQuota = [&] {
    // Raised inside the statement that must die, because the replaced close serves all other files
    // of the program as well.
    closingFails = true;
    array.writeToFile(path.c_str(), ksm_BINARY);
  };
  EXPECT_FATAL(writeBeyondQuota());
  std::filesystem::remove(path);
  char small[10];
  ksm_MemOutStream fixed(small, 10, ksm_BINARY);
  fixed.writeExact("0123456789", 1, 10);
  // Ten bytes fill the caller's buffer exactly, and the eleventh must be fatal as the buffer
  // cannot grow.
  EXPECT_FATAL(fixed.put('x'));
}

}  // namespace

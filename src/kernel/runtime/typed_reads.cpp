// Numbers and blocks. Text digits accumulate in 64 bits; the binary form is little-endian.
#include <bit>
#include <cmath>

#include "kernel/runtime/in_stream.h"

static_assert(std::endian::native == std::endian::little);

namespace {

int digitOf(int c, int base) {
  if (c >= '0' && c <= '9') return c - '0';
  if (base == 16 && c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (base == 16 && c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

// pow(0.1, n) as the C library gives it, for the fractions that occur.
double tenthPower(int n) {
  static const struct Table {
    double values[32];
    Table() {
      for (int i = 0; i < 32; ++i) values[i] = std::pow(0.1, i);
    }
  } table;
  return n < 32 ? table.values[n] : std::pow(0.1, n);
}

bool acceptSign(ksm_InStream& in) {  // true for a minus
  const int c = in.peek();
  if (c == '+' || c == '-') in.get();
  return c == '-';
}

// A run of digits up to the first other character. Once the value no longer fits into 64 bits it
// wraps, and goes on as a double beside it.
struct Run {
  uint64_t value = 0;
  double wide = 0;
  bool overflowed = false;
  int digits = 0;         // those that count in `value` before it overflowed
  bool hexadecimal = false;
};

Run readRun(ksm_InStream& in) {
  Run run;
  int base = 10;
  if (in.peek() == '0' && !in.eof()) {
    in.get();
    if (const int x = in.peek(); x == 'x' || x == 'X') {
      in.get();
      base = 16;
      run.hexadecimal = true;
    } else {
      run.digits = 1;
    }
  }
  while (!in.eof()) {
    const int digit = digitOf(in.peek(), base);
    if (digit < 0) break;
    in.get();
    if (!run.overflowed && run.value > (UINT64_MAX - digit) / base) {
      run.overflowed = true;
      run.wide = double(run.value);
    }
    if (run.overflowed)
      run.wide = run.wide * base + digit;
    else
      ++run.digits;
    run.value = run.value * base + digit;
  }
  if (!run.overflowed) run.wide = double(run.value);
  return run;
}

// The digits of a fraction beyond 64 bits change nothing that a double could hold.
double readFraction(ksm_InStream& in) {
  if (in.peek() == '0') {
    // A hexadecimal run counts its prefix twice; old as the format, and as rare.
    in.get();
    const int x = in.peek();
    in.unget();
    if (x == 'x' || x == 'X') {
      const Run run = readRun(in);
      return double(run.value) * tenthPower(run.digits + 4);
    }
  }
  uint64_t value = 0;
  int digits = 0;
  bool full = false;
  while (!in.eof()) {
    const int digit = digitOf(in.peek(), 10);
    if (digit < 0) break;
    in.get();
    full = full || value > (UINT64_MAX - digit) / 10;
    if (full) continue;
    value = value * 10 + digit;
    ++digits;
  }
  return double(value) * tenthPower(digits);
}

}  // namespace

template <class Value>
void ksm_InStream::readBinary(Value& value) {
  krt_require(readBytes(&value, sizeof value) == sizeof value);
}

template <class Value>
void ksm_InStream::readInteger(Value& value) {
  skipBlanks();
  const bool negative = acceptSign(*this);
  if (negative && std::is_unsigned_v<Value>) {
    value = 0;
    return;
  }
  const uint64_t magnitude = readRun(*this).value;
  value = Value(negative ? 0 - magnitude : magnitude);
}

void ksm_InStream::readU8(uint8_t& value) { isText() ? readInteger(value) : void(value = get()); }
void ksm_InStream::readI8(int8_t& value) {
  isText() ? readInteger(value) : void(value = int8_t(get()));
}
char ksm_InStream::readChar(char& value) { return value = char(get()); }
void ksm_InStream::readU16(uint16_t& value) { isText() ? readInteger(value) : readBinary(value); }
void ksm_InStream::readI16(int16_t& value) { isText() ? readInteger(value) : readBinary(value); }
void ksm_InStream::readU32(uint32_t& value) { isText() ? readInteger(value) : readBinary(value); }
void ksm_InStream::readI32(int32_t& value) { isText() ? readInteger(value) : readBinary(value); }
void ksm_InStream::readI64(int64_t& value) { isText() ? readInteger(value) : readBinary(value); }
void ksm_InStream::readFloat(float& value) {
  isText() ? void(value = float(readNumber())) : readBinary(value);
}
void ksm_InStream::readDouble(double& value) {
  isText() ? void(value = readNumber()) : readBinary(value);
}

double ksm_InStream::readNumber() {
  skipBlanks();
  const double sign = acceptSign(*this) ? -1 : 1;
  const Run whole = readRun(*this);
  if (whole.hexadecimal) return sign * double(whole.value);
  double value = whole.wide;
  if (peek() == '.') {
    get();
    value += readFraction(*this);
  }
  value *= sign;
  if (const int c = peek(); c == 'e' || c == 'E') {
    get();
    skipBlanks();
    const bool negative = acceptSign(*this);
    const uint32_t magnitude = uint32_t(readRun(*this).value);
    const int32_t exponent = int32_t(negative ? 0 - magnitude : magnitude);
    if (exponent != 0) value = std::pow(10.0, exponent) * value;
  }
  return value;
}

void ksm_InStream::readBool(bool& value) {
  if (!isText()) {
    value = get() != 0;
    return;
  }
  skipBlanks();
  static constexpr const char* names[] = {"0", "1", "FALSE", "TRUE", "false", "true"};
  for (int i = 0; i < 6; ++i)
    if (!eof() && peek() == names[i][0]) {
      expectKeyword(names[i]);
      value = i % 2 == 1;
      return;
    }
  krt_fatal();
}

ksm_InStream& ksm_InStream::readBoolChained(bool& value) {
  readBool(value);
  return *this;
}

uint64_t ksm_InStream::readBlock(void* buffer, uint64_t elementSize, uint64_t elements) {
  return readBytes(buffer, elementSize * elements);
}

uint64_t ksm_InStream::peekBlock(void* buffer, uint64_t elementSize, uint64_t elements) {
  return peekBytes(buffer, elementSize * elements);
}

void ksm_InStream::readExact(void* buffer, uint64_t elementSize, uint64_t elements) {
  const uint64_t size = elementSize * elements;
  krt_require(readBytes(buffer, size) == size);
}

int32_t ksm_InStream::readCount(uint64_t minBytes, bool negativeIsZero) {
  int32_t elements;
  readI32(elements);
  if (elements < 0 && negativeIsZero) return 0;
  krt_require(elements >= 0);
  krt_require(uint64_t(elements) * (isText() ? 1 : minBytes) <= uint64_t(bytesLeft()));
  return elements;
}

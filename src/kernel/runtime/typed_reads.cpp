// Numbers and blocks. Text digits accumulate in 64 bits; the binary form is little-endian.
#include <bit>
#include <cmath>
#include <cstring>
#include <iterator>

#include "kernel/runtime/in_stream.h"

static_assert(std::endian::native == std::endian::little);

namespace {

// Powers of the double 0.1 and of 10, rounded to nearest. Constants, since the C libraries differ in
// the last bit.
double tenthPower(int n) {
  static constexpr double powers[] = {
      1.0, 0.1, 0.010000000000000002, 0.0010000000000000002, 0.00010000000000000002,
      1.0000000000000003e-05, 1.0000000000000004e-06, 1.0000000000000004e-07,
      1.0000000000000005e-08, 1.0000000000000005e-09, 1.0000000000000006e-10,
      1.0000000000000006e-11, 1.0000000000000006e-12, 1.0000000000000007e-13,
      1.0000000000000008e-14, 1.0000000000000009e-15, 1.0000000000000008e-16,
      1.000000000000001e-17, 1.000000000000001e-18, 1.000000000000001e-19, 1.0000000000000011e-20,
      1.0000000000000012e-21, 1.0000000000000012e-22, 1.0000000000000013e-23,
  };
  return n < int(std::size(powers)) ? powers[n] : std::pow(0.1, n);
}

double scaled(double value, int32_t exponent) {
  static constexpr double up[] = {
      1e0, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15, 1e16,
      1e17, 1e18, 1e19, 1e20, 1e21, 1e22, 1e23, 1e24, 1e25, 1e26, 1e27, 1e28, 1e29, 1e30, 1e31,
      1e32, 1e33, 1e34, 1e35, 1e36, 1e37, 1e38,
  };
  static constexpr double down[] = {
      1e-0, 1e-1, 1e-2, 1e-3, 1e-4, 1e-5, 1e-6, 1e-7, 1e-8, 1e-9, 1e-10, 1e-11, 1e-12, 1e-13,
      1e-14, 1e-15, 1e-16, 1e-17, 1e-18, 1e-19, 1e-20, 1e-21, 1e-22, 1e-23, 1e-24, 1e-25, 1e-26,
      1e-27, 1e-28, 1e-29, 1e-30, 1e-31, 1e-32, 1e-33, 1e-34, 1e-35, 1e-36, 1e-37, 1e-38,
  };
  if (exponent == 0) return value;
  if (exponent > 0 && exponent <= 38) return up[exponent] * value;
  if (exponent < 0 && exponent >= -38) return down[-exponent] * value;
  return std::pow(10.0, exponent) * value;
}

int digitOf(int c, int base) {
  if (c >= '0' && c <= '9') return c - '0';
  if (base == 16 && c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (base == 16 && c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

bool acceptSign(ksm_InStream& in) {  // true for a minus
  const int c = in.peek();
  if (c == '+' || c == '-') in.get();
  return c == '-';
}

struct Run {
  uint64_t value = 0;  // wraps
  uint64_t kept = 0;   // of the digits that fit into 64 bits
  int digits = 0;      // how many those are
  double wide = 0;     // of all digits
  bool hexadecimal = false;
};

// A run of digits and what ends it: bytes 0, 1 and from 128 on go with the run, others stay.
Run readRun(ksm_InStream& in) {
  Run run;
  int base = 10;
  bool full = false;
  if (in.peek() == '0') {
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
    const int c = in.get();
    const int digit = digitOf(c, base);
    if (digit < 0) {
      if (int8_t(c) >= 2) in.unget();
      break;
    }
    run.value = run.value * base + digit;
    full = full || run.kept > (UINT64_MAX - digit) / base;
    if (full) {
      run.wide = run.wide * base + digit;
    } else {
      run.kept = run.value;
      run.wide = double(run.value);
      ++run.digits;
    }
  }
  return run;
}

}  // namespace

template <class Value>
void ksm_InStream::readBinary(Value& value) {
  if (end_ - current_ >= int64_t(sizeof value)) {
    std::memcpy(&value, current_, sizeof value);
    current_ += sizeof value;
  } else {
    krt_require(readBytes(&value, sizeof value) == sizeof value);
  }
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

// A number as writers write it, whole inside the window: up to 18 digits on either side of the
// point, and behind them a character that stays. Anything else is left to readNumber, which gives
// the same bits for these, only slower.
bool ksm_InStream::readPlainNumber(double& result) {
  const uint8_t* p = current_;
  const uint8_t* const end = end_;
  const auto digits = [&](uint64_t& value, int most) {  // how many; -1 for other runs
    const uint8_t* const start = p;
    uint64_t sum = 0;
    for (unsigned digit; p < end && (digit = unsigned(*p) - '0') <= 9; ++p) sum = sum * 10 + digit;
    value = sum;
    const int64_t count = p - start;
    const bool hexadecimal = count == 1 && *start == '0' && p < end && (*p | 32) == 'x';
    return count > most || hexadecimal ? -1 : int(count);
  };
  const bool negative = p < end && *p == '-';
  if (p < end && (*p == '-' || *p == '+')) ++p;
  uint64_t whole;
  if (digits(whole, 18) < 0) return false;
  double value = double(whole);
  if (p < end && *p == '.') {
    ++p;
    uint64_t fraction;
    const int count = digits(fraction, 18);
    if (count < 0) return false;
    value += double(fraction) * tenthPower(count);
  }
  if (negative) value = -value;
  if (p < end && (*p | 32) == 'e') {
    ++p;
    const bool down = p < end && *p == '-';
    if (p < end && (*p == '-' || *p == '+')) ++p;
    uint64_t exponent;
    if (digits(exponent, 9) <= 0) return false;
    value = scaled(value, down ? -int32_t(exponent) : int32_t(exponent));
  }
  if (p == end || int8_t(*p) < 2) return false;
  current_ = p;
  result = value;
  return true;
}

double ksm_InStream::readNumber() {
  skipBlanks();
  double value;
  if (readPlainNumber(value)) return value;
  const double sign = acceptSign(*this) ? -1 : 1;
  const Run whole = readRun(*this);
  if (whole.hexadecimal) return sign * double(whole.value);
  value = whole.wide;
  if (peek() == '.') {
    get();
    const Run fraction = readRun(*this);
    // The prefix of a hexadecimal fraction counts as four digits.
    value += double(fraction.kept) * tenthPower(fraction.digits + 4 * fraction.hexadecimal);
  }
  value *= sign;
  if (const int c = peek(); c == 'e' || c == 'E') {
    get();
    skipBlanks();
    const bool negative = acceptSign(*this);
    const uint32_t magnitude = uint32_t(readRun(*this).value);
    value = scaled(value, int32_t(negative ? 0 - magnitude : magnitude));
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

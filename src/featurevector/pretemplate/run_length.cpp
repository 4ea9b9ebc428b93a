/*
 * Replaces runs of equal bytes by three-byte tokens and restores them. The encoder passes over the
 * input once to choose the escape byte and once to emit tokens. The decoder sizes its output from
 * the leading count, replays the tokens and compares the byte sum at the end.
 */
#include "featurevector/pretemplate/run_length.h"

#include <array>

#include "featurevector/pretemplate/coded_bytes.h"

namespace {

// Length - 1 must fit in one byte, so a longer run is split into several tokens.
constexpr int32_t longestRun = 256;
constexpr int32_t runTokenSize = 3;

uint8_t rarestValue(const kbs_ByteArr& bytes) {
  std::array<int32_t, 256> counts = {};
  for (const uint8_t byte : bytes) ++counts[byte];
  // On a tie the smallest value wins, so empty input gives 0.
  return uint8_t(std::min_element(counts.begin(), counts.end()) - counts.begin());
}

int32_t runLengthAt(const kbs_ByteArr& bytes, int32_t start) {
  const int32_t limit = std::min(longestRun, bytes.size() - start);
  int32_t length = 1;
  while (length < limit && bytes[start + length] == bytes[start]) ++length;
  return length;
}

}  // namespace

void qpt_runLengthEncode(const kbs_ByteArr& in, kbs_ByteArr& out) {
  const uint8_t escape = rarestValue(in);
  out.setSize(0);
  qpt_appendWord(out, uint32_t(in.size()));
  out.append(escape);
  for (int32_t start = 0; start < in.size();) {
    const uint8_t value = in[start];
    const int32_t length = runLengthAt(in, start);
    // The escape value needs a token even when it stands alone: with escape 7, a single 7 becomes
    // 7, 0, 7.
    if (length >= runTokenSize || value == escape)
      out.append(escape).append(uint8_t(length - 1)).append(value);
    else
      for (int32_t i = 0; i < length; ++i) out.append(value);
    start += length;
  }
  qpt_appendWord(out, qpt_byteSum(qpt_bytesOf(in)));
}

void qpt_runLengthDecode(const kbs_ByteArr& in, kbs_ByteArr& out) {
  qpt_ByteReader reader(qpt_bytesOf(in));
  const int32_t count = reader.count();
  const uint8_t escape = reader.byte();
  // No byte of the stream yields more than 256, so an impossible count fails before memory is
  // reserved.
  krt_require(uint64_t(count) <= longestRun * uint64_t(reader.rest().size()));
  out.setSize(count);
  for (int32_t produced = 0; produced < count;) {
    uint8_t value = reader.byte();
    int32_t length = 1;
    if (value == escape) {
      length += reader.byte();
      value = reader.byte();
    }
    // Keeps the fill below within the output.
    krt_require(length <= count - produced);
    std::fill_n(&out[produced], length, value);
    produced += length;
  }
  krt_require(reader.word() == qpt_byteSum(qpt_bytesOf(out)));
}

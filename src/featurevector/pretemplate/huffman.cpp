/*
 * Compresses bytes with a Huffman code built from their own counts, and restores them. To encode,
 * the two lightest subtrees are joined until one tree is left, which is written ahead of the codes
 * read off it. To decode, the tree is read back and a table made from it, then each byte is looked
 * up or walked to. Both sides take bits from the lowest up and start at pair 0, the root.
 */
#include "featurevector/pretemplate/huffman.h"

#include <array>
#include <vector>

#include "featurevector/pretemplate/coded_bytes.h"

namespace {

struct Child {
  uint8_t value = 0;  // of the byte for a leaf, else the number of the child's own pair
  bool isLeaf = false;
};
using Tree = std::vector<Child>;  // pair p is at 2p and 2p + 1

struct Code {
  uint64_t bits = 0;   // the first one lowest
  int32_t length = 0;  // at most 45, since there are fewer than 2^31 bytes
};

class BitWriter {
 public:
  explicit BitWriter(kbs_ByteArr& out) : out_(out) {}

  // Fewer than 8 bits are pending between calls, so even a code of 45 bits fits into the 64. Bits
  // of the code above its length must be zero, or they would spoil the next one.
  void write(const Code& code) {
    pending_ |= code.bits << pendingCount_;
    for (pendingCount_ += code.length; pendingCount_ >= 8; pendingCount_ -= 8, pending_ >>= 8)
      out_.append(uint8_t(pending_));
  }
  // With 3 bits pending this adds 5 zero bits, with none pending nothing.
  void finishByte() { write({0, -pendingCount_ & 7}); }

 private:
  kbs_ByteArr& out_;
  uint64_t pending_ = 0;
  int32_t pendingCount_ = 0;
};

class BitReader {
 public:
  explicit BitReader(qpt_Bytes bytes) : bytes_(bytes) {}

  uint32_t bit() {
    krt_require(position_ / 8 < bytes_.size());
    const uint32_t value = bytes_[size_t(position_ / 8)] >> (position_ % 8) & 1;
    ++position_;
    return value;
  }
  // Eight bits may straddle two bytes: at position 13 they are the upper three of byte 1 and the
  // lower five of byte 2. So a peek needs a byte after the current one.
  bool canPeek() const { return position_ / 8 + 1 < bytes_.size(); }
  uint8_t peekEight() const {
    const uint8_t* at = &bytes_[size_t(position_ / 8)];
    return uint8_t((at[0] | at[1] << 8) >> (position_ % 8));
  }
  void skip(uint32_t count) { position_ += count; }
  size_t bytesBegun() const { return size_t((position_ + 7) / 8); }

 private:
  qpt_Bytes bytes_;
  uint64_t position_ = 0;
};

struct Subtree {
  int32_t weight;
  Child root;
};

std::vector<Subtree> leavesOf(const kbs_ByteArr& bytes) {
  std::array<int32_t, 256> counts = {};
  for (const uint8_t byte : bytes) ++counts[byte];
  std::vector<Subtree> leaves;
  for (size_t value = 0; value < counts.size(); ++value)
    if (counts[value] > 0) leaves.push_back({counts[value], {uint8_t(value), true}});
  return leaves;
}

// The older one wins among equal weights.
Subtree takeLightest(std::vector<Subtree>& forest) {
  const auto lightest = std::min_element(forest.begin(), forest.end(),
                                         [](auto& a, auto& b) { return a.weight < b.weight; });
  const Subtree taken = *lightest;
  // Erasing keeps the others in order of age, which the rule for equal weights relies on.
  forest.erase(lightest);
  return taken;
}

Tree buildTree(std::vector<Subtree> forest) {
  Tree tree(2 * (forest.size() - 1));
  // Pairs are numbered from the last down, so the final join gets number 0 and becomes the root.
  // There are at most 255, so a number fits into a byte.
  for (size_t pair = forest.size() - 1; pair-- > 0;) {
    const Subtree first = takeLightest(forest);
    const Subtree second = takeLightest(forest);
    tree[2 * pair] = first.root;
    tree[2 * pair + 1] = second.root;
    forest.push_back({first.weight + second.weight, {uint8_t(pair), false}});
  }
  return tree;
}

// Every pair of a built tree comes after its parent.
std::array<Code, 256> codesOf(const Tree& tree) {
  // The root's code stays empty, as no child refers to pair 0. If a and b occur once and c twice,
  // the tree is c, pair 1, a, b: c gets the bit 0, a gets 1 then 0, and b gets 1 then 1.
  std::array<Code, 256> ofValue, ofPair;
  for (size_t i = 0; i < tree.size(); ++i) {
    const Code& parent = ofPair[i / 2];
    (tree[i].isLeaf ? ofValue : ofPair)[tree[i].value] = {
        parent.bits | uint64_t(i % 2) << parent.length, parent.length + 1};
  }
  return ofValue;
}

Tree readTree(qpt_ByteReader& reader, size_t pairs) {
  const qpt_Bytes values = reader.take(2 * pairs);
  BitReader flags(reader.take((values.size() + 7) / 8));
  Tree tree;
  for (const uint8_t value : values) tree.push_back({value, flags.bit() != 0});
  return tree;
}

// Looks up the codes of up to eight bits, which are nearly all, and walks the tree for the others.
class Decoder {
 public:
  explicit Decoder(Tree tree) : tree_(std::move(tree)) {
    for (uint32_t bits = 0; bits < 256; ++bits) shortCodes_[bits] = shortCodeOf(bits);
  }

  uint8_t next(BitReader& bits) const {
    const ShortCode code = bits.canPeek() ? shortCodes_[bits.peekEight()] : ShortCode();
    if (code.length == 0) return walk(bits);
    bits.skip(code.length);
    return code.value;
  }

 private:
  struct ShortCode {
    uint8_t value = 0;
    uint8_t length = 0;  // 0 for none
  };

  bool hasPair(size_t pair) const { return 2 * pair < tree_.size(); }

  // Follows the bits from the root, so a code of 2 bits fills the 64 entries that begin with it. A
  // pair that doesn't exist gives length 0, which leaves the error to walk().
  ShortCode shortCodeOf(uint32_t bits) const {
    Child node;
    for (uint8_t length = 1; length <= 8 && hasPair(node.value); ++length, bits >>= 1) {
      node = tree_[2 * size_t(node.value) + (bits & 1)];
      if (node.isLeaf) return {node.value, length};
    }
    return {};
  }

  // A tree with a cycle runs out of bits.
  uint8_t walk(BitReader& bits) const {
    Child node;
    while (!node.isLeaf) {
      krt_require(hasPair(node.value));
      node = tree_[2 * size_t(node.value) + bits.bit()];
    }
    return node.value;
  }

  Tree tree_;
  std::array<ShortCode, 256> shortCodes_;
};

}  // namespace

void qpt_huffmanEncode(const kbs_ByteArr& in, kbs_ByteArr& out) {
  out.setSize(0);
  qpt_appendWord(out, uint32_t(in.size()));
  if (in.size() == 0) return;
  const std::vector<Subtree> leaves = leavesOf(in);
  out.append(uint8_t(leaves.size() - 1));
  if (leaves.size() == 1) {
    out.append(in[0]);
    return;
  }

  const Tree tree = buildTree(leaves);
  BitWriter bits(out);
  for (const Child& child : tree) out.append(child.value);
  for (const Child& child : tree) bits.write({child.isLeaf, 1});
  bits.finishByte();
  const std::array<Code, 256> codes = codesOf(tree);
  for (const uint8_t byte : in) bits.write(codes[byte]);
  bits.finishByte();
  qpt_appendWord(out, qpt_byteSum(qpt_bytesOf(in)));
}

void qpt_huffmanDecode(const kbs_ByteArr& in, kbs_ByteArr& out, int32_t maxEqualBytes) {
  qpt_ByteReader reader(qpt_bytesOf(in));
  const int32_t count = reader.count();
  if (count == 0) return out.setSize(0);
  const size_t pairs = reader.byte();
  if (pairs == 0) {
    const uint8_t value = reader.byte();
    krt_require(count <= maxEqualBytes);
    out.setSize(count);
    return out.fill(value);
  }

  const Decoder decoder(readTree(reader, pairs));
  // Each code has at least one bit, so a count above the number of bits left is malformed. The
  // check comes before the output grows to that count.
  krt_require(uint64_t(count) <= 8 * uint64_t(reader.rest().size()));
  out.setSize(count);
  BitReader bits(reader.rest());
  for (uint8_t& byte : out) byte = decoder.next(bits);
  // Moves the reader past the codes and their padding, to the sum.
  reader.take(bits.bytesBegun());
  krt_require(reader.word() == qpt_byteSum(qpt_bytesOf(out)));
}

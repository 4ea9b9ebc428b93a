/*
 * Keeps jets in one flat array of 16-bit pairs, magnitude before phase and jet after jet. The
 * block size, the number of jets and the layout say how to read it. Jets come in one by one
 * through setJet, which needs prepare first, or all at once from another array, a memory template
 * or a stream. `packed` describes the contents for other code without handing out jets.
 */
#include "gabor/compact_jet_array.h"

#include <bit>
#include <cstring>

#include "gabor/jet_array.h"
#include "gabor/reduced_jet_array.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhCompactCueArr, kvc_CueCollection);

// The array holds packed numbers and no cue object to which a reference could be returned.
const kvc_Cue& kgc_APhCompactCueArr::element(int32_t) const { krt_fatal(); }

kgc_PackedJets kgc_APhCompactCueArr::packed() const {
  kgc_PackedJets jets;
  jets.layout = layout_;
  jets.blockSize = blockSize_;
  jets.cues = cues_;
  // Points into data_, so the description is valid only until that array is resized or destroyed.
  jets.words = data_.data();
  // Two 16-bit values make one 32-bit word, so this is also the number of coefficients.
  jets.wordCount = data_.size() / 2;
  return jets;
}

// Takes over the description and makes room for the coefficients.
void kgc_APhCompactCueArr::setSize(const kgc_PackedJets& jets) {
  const int32_t coeffs = jets.coeffCount();
  layout_ = jets.layout;
  blockSize_ = jets.blockSize;
  cues_ = jets.cues;
  data_.setSize(2 * coeffs);
}

void kgc_APhCompactCueArr::prepare(const kgc_GaborParam& bank, int32_t count) {
  kgc_PackedJets jets;
  jets.layout = kgc_JetLayout::of(bank);
  jets.blockSize = int32_t(jets.layout.blockSize());
  jets.cues = count;
  setSize(jets);
}

void kgc_APhCompactCueArr::setJet(int32_t i, const kvc_Cue& cue) {
  // Works on a copy because normalising changes the jet in place.
  kgc_APhCue jet;
  jet.coeffArr = kbs_as<kgc_APhCue>(cue).coeffArr;
  jet.normalize();
  packed().requireData();
  // The jet must fill its block exactly, or its values would leave a gap or run into the next jet.
  krt_require(jet.size() == blockSize_ && i >= 0 && i < cues_);
  // With 40 coefficients for each jet, jet 2 starts at value 160. The offset is computed in 64
  // bits.
  int16_t* values = data_.data() + 2 * int64_t(i) * blockSize_;
  // Magnitudes are fixed-point numbers with 16384 for 1, so 0.5 becomes 8192. No magnitude in a
  // jet of length 1 exceeds 1, so the result fits in 16 bits.
  for (const kbs_AbsPhase& coeff : jet.coeffArr) {
    *values++ = int16_t(krt_roundToInt32(16384.0f * coeff.abs));
    *values++ = int16_t(coeff.phase.value);
  }
}

void kgc_APhCompactCueArr::assignJetArr(const kgc_APhHomCueArr& jets) {
  // Must come first, since setJet checks each jet against the block size and the count set here.
  prepare(jets.bank(), jets.size());
  for (int32_t i = 0; i < cues_; ++i) setJet(i, jets.element(i));
}

void kgc_APhCompactCueArr::assignReduced(const kgc_APhReducedCueArr& jets) {
  setSize(jets.packed());
  jets.unpack(data_);
}

kbs_Object& kgc_APhCompactCueArr::copy(const kbs_Object& other) {
  if (const auto* jets = kbs_maybe<kgc_APhHomCueArr>(&other))
    assignJetArr(*jets);
  else if (const auto* reduced = kbs_maybe<kgc_APhReducedCueArr>(&other))
    assignReduced(*reduced);
  else
    kbs_ObjectImpl::copy(other);
  return *this;
}

int32_t kgc_APhCompactCueArr::memSize() const {
  // An odd number of values would lose its last half word in the division below.
  krt_require(data_.size() % 2 == 0);
  return kgc_JetTemplate::compactHeader + data_.size() / 2;
}

int32_t kgc_APhCompactCueArr::memWrite(uint32_t* buffer, int32_t maxWords) const {
  const int32_t words = memSize();
  krt_require(words <= maxWords);
  // The order is fixed by the format. The first entry counts 32-bit words including this header,
  // while the last counts 16-bit values. Floating-point parameters are stored by their bits, so
  // they come back exactly.
  const uint32_t header[kgc_JetTemplate::compactHeader] = {
      uint32_t(words),
      kgc_JetTemplate::compactClass,
      100,
      uint32_t(blockSize_),
      uint32_t(cues_),
      uint32_t(layout_.levels),
      uint32_t(layout_.directions),
      std::bit_cast<uint32_t>(layout_.maximum),
      std::bit_cast<uint32_t>(layout_.factor),
      std::bit_cast<uint32_t>(layout_.sigma),
      std::bit_cast<uint32_t>(layout_.precision),
      uint32_t(data_.size())};
  std::memcpy(buffer, header, sizeof header);
  // An empty array may have a null pointer, which memcpy does not allow even for zero bytes.
  if (data_.size() > 0)
    std::memcpy(buffer + kgc_JetTemplate::compactHeader, data_.data(), size_t(data_.size()) * 2);
  return words;
}

int32_t kgc_APhCompactCueArr::memRead(const uint32_t* buffer, int32_t words) {
  const kgc_JetTemplate form(buffer, words);
  const kgc_PackedJets& jets = form.jets;
  if (jets.reduced()) {
    // Must precede the unpacking, which takes the number of coefficients from the new size of
    // data_.
    setSize(jets);
    kgc_unpackReducedWords(jets.words, jets.wordCount, data_.size() / 2, jets.absBits, jets.phsBits,
                           data_.data(), data_.size());
    return form.words;
  }
  // Whether the sizes are consistent is checked only when the jets are used.
  layout_ = jets.layout;
  blockSize_ = jets.blockSize;
  cues_ = jets.cues;
  // Sized from the words present, not from the block size and count, so the copy below matches its
  // source.
  data_.setSize(2 * jets.wordCount);
  if (data_.size() > 0) std::memcpy(data_.data(), jets.words, size_t(data_.size()) * 2);
  return form.words;
}

void kgc_APhCompactCueArr::fields(kbs_FieldIo& io) {
  io.version(100);
  io("block size = ", blockSize_);
  io("cues =       ", cues_);
  io("levels =     ", layout_.levels);
  io("directions = ", layout_.directions);
  io("maximum =    ", layout_.maximum);
  io("factor =     ", layout_.factor);
  io("sigma =      ", layout_.sigma);
  io("precision =  ", layout_.precision);
  io("data =       ", data_);
  // Negative sizes are fatal after reading and after writing alike.
  krt_require(blockSize_ >= 0 && cues_ >= 0 && layout_.levels >= 0 && layout_.directions >= 0);
}

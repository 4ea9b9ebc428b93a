/*
 * Packs the magnitude and phase of each coefficient into absBits_ + phsBits_ bits and strings
 * these codes together across 32-bit words. Both pack overloads end in the same loop, and unpack
 * reverses it from data_. The packed words also travel unchanged through memWrite and memRead,
 * behind a header with the layout. setLayout leaves the two bit widths alone, so they must be set
 * before packing, while memRead takes them from the buffer.
 */
#include "gabor/reduced_jet_array.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "gabor/compact_jet_array.h"
#include "gabor/jet_array.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhReducedCueArr, kvc_CueCollection);

// The jets exist only as packed bits, so there is no cue object to return a reference to.
const kvc_Cue& kgc_APhReducedCueArr::element(int32_t) const { krt_fatal(); }

// A view, not a copy: its words are those of data_, so it must not be used after this array is
// repacked or destroyed.
kgc_PackedJets kgc_APhReducedCueArr::packed() const {
  krt_require(absBits_ >= 1 && absBits_ <= 14);
  kgc_PackedJets jets;
  jets.layout = {levels_, directions_, maximum_, factor_, sigma_, precision_};
  jets.blockSize = levels_ * directions_;
  jets.cues = cues_;
  jets.absBits = absBits_;
  jets.phsBits = phsBits_;
  jets.words = data_.data();
  jets.wordCount = data_.size();
  return jets;
}

void kgc_APhReducedCueArr::setLayout(const kgc_PackedJets& jets) {
  // Tested before the casts, which would otherwise cut off the upper bits of a larger number.
  krt_require(jets.layout.levels <= INT16_MAX && jets.layout.directions <= INT16_MAX);
  levels_ = int16_t(jets.layout.levels);
  directions_ = int16_t(jets.layout.directions);
  maximum_ = jets.layout.maximum;
  factor_ = jets.layout.factor;
  sigma_ = jets.layout.sigma;
  precision_ = jets.layout.precision;
  cues_ = jets.cues;
}

// The upper bits of a 14-bit magnitude, rounded. A value that would overflow saturates, so that the
// strongest coefficient of a jet does not wrap around to 0.
static uint32_t magnitudeCode(int32_t magnitude, int32_t bits) {
  // The shift leaves one bit too many, and adding 1 before dropping it rounds halves up. With 8
  // bits, 100 becomes 3, then 4 >> 1 = 2; 16383 becomes 511, then 256, which is limited to 255.
  const int32_t code = bits < 14 ? ((magnitude >> (13 - bits)) + 1) >> 1 : magnitude;
  const int32_t largest = (1 << bits) - 1;
  // The mask changes only a negative code, whose sign bits would otherwise run into the phase.
  return uint32_t(std::min(code, largest) & largest);
}

// A phase that rounds up to a full turn is 0.
static uint32_t phaseCode(uint32_t phase, int32_t bits) {
  // Rounds like the magnitude but wraps instead of saturating, since phases are circular. With 8
  // bits, 65535 becomes 511, then 256, and the mask makes it 0.
  return bits < 16 ? (((phase >> (15 - bits)) + 1) >> 1) & ((1u << bits) - 1) : phase;
}

void kgc_APhReducedCueArr::pack(const kgc_APhCompactCueArr& source) {
  krt_require(absBits_ >= 1 && absBits_ <= 14 && phsBits_ >= 1 && phsBits_ <= 16);
  const kgc_PackedJets jets = source.packed();
  jets.requireData();
  setLayout(jets);
  const int32_t coeffs = jets.coeffCount();
  const int32_t bits = absBits_ + phsBits_;
  // Rounded up to whole words, in 64 bits because the product may exceed 32. Three coefficients of
  // 16 bits need 48 bits, so (48 + 31) / 32 = 2 words.
  data_.setSize(int32_t((int64_t(coeffs) * bits + 31) / 32));

  const int16_t* values = source.data().data();
  int32_t* next = data_.data();
  uint64_t stream = 0;
  int32_t held = 0;  // the number of bits in `stream`
  for (int32_t i = 0; i < coeffs; ++i) {
    const uint32_t phase = phaseCode(uint16_t(values[2 * i + 1]), phsBits_);
    // The magnitude takes the low bits and the phase those above. At most 31 bits are held here
    // and at most 30 are added, so 64 bits suffice.
    stream |= uint64_t(magnitudeCode(values[2 * i], absBits_) | phase << absBits_) << held;
    held += bits;
    if (held < 32) continue;
    *next++ = int32_t(uint32_t(stream));
    stream >>= 32;
    held -= 32;
  }
  // The last word is filled up with zero bits. In the example of 48 bits, the second coefficient
  // completes a word and the third leaves 16 bits for this one.
  if (held > 0) *next = int32_t(uint32_t(stream));
}

// Goes through a temporary compact array, so that the codes are made in one place only.
void kgc_APhReducedCueArr::pack(const kgc_APhHomCueArr& source) {
  kgc_APhCompactCueArr jets;
  jets.assignJetArr(source);
  pack(jets);
}

void kgc_APhReducedCueArr::unpack(kbs_ShortArr& values) const {
  // Each coefficient yields two values, hence twice the count below.
  const int32_t coeffs = packed().coeffCount();
  values.setSize(2 * coeffs);
  kgc_unpackReducedWords(data_.data(), data_.size(), coeffs, absBits_, phsBits_, values.data(),
                         values.size());
}

kbs_Object& kgc_APhReducedCueArr::copy(const kbs_Object& other) {
  if (const auto* jets = kbs_maybe<kgc_APhHomCueArr>(&other))
    pack(*jets);
  else if (const auto* compact = kbs_maybe<kgc_APhCompactCueArr>(&other))
    pack(*compact);
  else
    kbs_ObjectImpl::copy(other);
  return *this;
}

int32_t kgc_APhReducedCueArr::memSize() const {
  // Keeps the sum below from overflowing. Sizes are counted in 32-bit words, not bytes.
  krt_require(data_.size() <= INT32_MAX - kgc_JetTemplate::reducedHeader);
  return kgc_JetTemplate::reducedHeader + data_.size();
}

static uint32_t halves(int16_t low, int16_t high) {
  // The casts to uint16_t stop a negative low half from spreading its sign over the high one.
  // halves(14, 16) is 0x0010000E.
  return uint32_t(uint16_t(low)) | uint32_t(uint16_t(high)) << 16;
}

int32_t kgc_APhReducedCueArr::memWrite(uint32_t* buffer, int32_t maxWords) const {
  const int32_t words = memSize();
  krt_require(words <= maxWords);
  // The first word is the total length, header included. The order of the entries is the stored
  // form, and floats go in bit for bit.
  const uint32_t header[kgc_JetTemplate::reducedHeader] = {uint32_t(words),
                                                           kgc_JetTemplate::reducedClass,
                                                           100,
                                                           halves(absBits_, phsBits_),
                                                           halves(levels_, directions_),
                                                           std::bit_cast<uint32_t>(maximum_),
                                                           std::bit_cast<uint32_t>(factor_),
                                                           std::bit_cast<uint32_t>(sigma_),
                                                           std::bit_cast<uint32_t>(precision_),
                                                           uint32_t(cues_),
                                                           uint32_t(data_.size())};
  std::memcpy(buffer, header, sizeof header);
  // An empty array may have no storage, and memcpy must not be given a null pointer even for 0
  // bytes.
  if (data_.size() > 0)
    std::memcpy(buffer + kgc_JetTemplate::reducedHeader, data_.data(), size_t(data_.size()) * 4);
  return words;
}

int32_t kgc_APhReducedCueArr::memRead(const uint32_t* buffer, int32_t words) {
  const kgc_JetTemplate form(buffer, words);
  krt_require(form.classId == kgc_JetTemplate::reducedClass);
  setLayout(form.jets);
  // setLayout does not set the widths, and without them the copied words could not be split into
  // codes.
  absBits_ = int16_t(form.jets.absBits);
  phsBits_ = int16_t(form.jets.phsBits);
  data_.setSize(form.jets.wordCount);
  if (data_.size() > 0) std::memcpy(data_.data(), form.jets.words, size_t(data_.size()) * 4);
  // The length stated by the template, not that of the buffer.
  return form.words;
}

// Here precision follows cues, while memWrite puts it before them; the two forms are independent.
void kgc_APhReducedCueArr::fields(kbs_FieldIo& io) {
  io.version(100);
  io("abs bits =   ", absBits_);
  io("phs bits =   ", phsBits_);
  io("levels =     ", levels_);
  io("directions = ", directions_);
  io("maximum =    ", maximum_);
  io("factor =     ", factor_);
  io("sigma =      ", sigma_);
  io("cues =       ", cues_);
  io("precision =  ", precision_);
  io("data =       ", data_);
  // Stands after the fields so that it tests the values just read.
  krt_require(levels_ >= 0 && directions_ >= 0 && cues_ >= 0);
}

// What becomes of jets in compact and reduced arrays, and of these in memory.
#include <bit>
#include <cmath>

#include "gabor/on_demand_jet_image.h"
#include "geometry/cluster2d.h"
#include "image/byte_image.h"
#include "make_jets.h"
#include "support/expect_fatal.h"
#include "support/vector_levels.h"

namespace {

// Gives one jet on a bank of one level, with as many directions as there are coefficients, so each
// test can choose its length freely.
kgc_APhHomCueArr oneJet(const std::vector<kbs_AbsPhase>& coeffs) {
  kgc_APhHomCueArr jets;
  jets.setSize(1, faceBank(1, int32_t(coeffs.size())));
  std::copy(coeffs.begin(), coeffs.end(), jets.row(0));
  return jets;
}

// Widened to int, so a phase of 65535 shows up as -1.
std::vector<int> valuesOf(const kgc_APhCompactCueArr& jets) {
  return {jets.data().begin(), jets.data().end()};
}

// A compact array of one level with these values.
kgc_APhCompactCueArr compactOf(const std::vector<int16_t>& values) {
  // The words are those of the header checked in HaveTheirWordsInMemory: one jet, one level, as
  // many directions as pairs, the four numbers of the bank left at 0, and last the count of 16 bit
  // values.
  Template form = {
      0, 0x16020, 100, uint32_t(values.size() / 2), 1, 1, uint32_t(values.size() / 2), 0,
      0, 0,       0,   uint32_t(values.size())};
  // The magnitude goes to the lower half, the phase to the upper. Without the casts to uint16_t a
  // negative value would spread its sign over the other half: 100 and -1 make 0xFFFF0064. The
  // values must come in pairs.
  for (size_t i = 0; i < values.size(); i += 2)
    form.push_back(uint16_t(values[i]) | uint32_t(uint16_t(values[i + 1])) << 16);
  // The first word is the length of the whole, header included, and is known only now.
  form[0] = uint32_t(form.size());
  kgc_APhCompactCueArr jets;
  jets.memRead(form.data(), int32_t(form.size()));
  return jets;
}

TEST(CompactJets, KeepNormalisedMagnitudesAndPhases) {
  using Phase = kbs_Phase;
  // The jet has length 5, so 3 and 4 become 0.6 and 0.8 of 16384, which is 9830 and 13107 without
  // their fractions.
  EXPECT_EQ(valuesOf(compactJets(oneJet({{3, Phase(5)}, {4, Phase(65535)}}))),
            (std::vector<int>{9830, 5, 13107, -1}));
  // A jet of length 0 cannot be divided by its length; its magnitudes stay 0 and its phases are
  // kept.
  EXPECT_EQ(valuesOf(compactJets(oneJet({{0, Phase(7)}, {0, Phase(8)}}))),
            (std::vector<int>{0, 7, 0, 8}));
  // A single coefficient holds the whole length and gets 16384, one more than 14 bits can hold.
  // The reduced arrays have to cut it down.
  EXPECT_EQ(valuesOf(compactJets(oneJet({{0.5f, Phase(1)}, {0, Phase(2)}}))),
            (std::vector<int>{16384, 1, 0, 2}));
}

TEST(CompactJets, DescribeTheBankOfTheirJets) {
  std::mt19937 random(1);
  kgc_GaborParam bank = faceBank(3, 4);
  bank.parametric = false;  // the same kernels, listed one by one
  // With no levels and directions given, the layout has to be found from the kernels. The factor
  // is therefore compared with a tolerance.
  bank.levels = bank.directions = 0;
  const kgc_PackedJets jets = compactJets(randomJets(random, bank, 2)).packed();
  EXPECT_EQ(jets.layout.levels, 3);
  EXPECT_EQ(jets.layout.directions, 4);
  EXPECT_EQ(jets.layout.maximum, 1.4f);
  EXPECT_NEAR(jets.layout.factor, 0.8333, 1e-6);
  EXPECT_EQ(jets.layout.sigma, 4.63f);
  EXPECT_EQ(jets.layout.precision, 6.0f);

  kgc_GaborParam uneven = faceBank(3, 4);
  // 11 of the 12 kernels are left, which cannot be split into equal levels, so no layout describes
  // them.
  uneven.kArr.resize(11);  // no whole number of levels
  uneven.levels = uneven.directions = 0;
  const kgc_APhHomCueArr others = randomJets(random, uneven, 1);
  EXPECT_FATAL(compactJets(others));
}

TEST(CompactJets, TakeTheJetsOfAPicture) {
  kim_ByteImage picture;
  picture.setSize(64, 64);
  for (int32_t i = 0; i < picture.size(); ++i) picture.data()[i] = uint8_t(i * i / 77);
  kgc_APhSpcCueImg image;
  image.setImage(picture, faceBank(2, 4));
  kge_Cluster2D points;
  for (const float x : {10.f, 30.f, 50.f}) points.append({x, 20});
  kgc_APhHomCueArr jets;
  image.cues(points, jets);
  // Three ways to the same values: straight from the picture, by way of full jets, and one jet
  // after the other into a prepared array.
  kgc_APhCompactCueArr direct, singly;
  image.cues(points, direct);
  singly.prepare(image.bank(), 3);
  for (int32_t i = 0; i < 3; ++i) singly.setJet(i, image.cueAt(points[i]));
  EXPECT_EQ(valuesOf(direct), valuesOf(compactJets(jets)));
  EXPECT_EQ(valuesOf(direct), valuesOf(singly));
  // The array was prepared for three jets, so 2 is the last index. The next line tries a jet
  // without the coefficients of the bank.
  EXPECT_FATAL(singly.setJet(3, image.cueAt(1, 1)));
  EXPECT_FATAL(singly.setJet(0, kgc_APhCue()));
}

TEST(PackedJets, HaveTheirWordsInMemory) {
  std::mt19937 random(2);
  const kgc_APhCompactCueArr compact = compactJets(randomJets(random, faceBank(2, 3), 4));
  const Template form = templateOf(compact);
  const auto word = [](float value) { return std::bit_cast<uint32_t>(value); };
  // 4 jets of 6 coefficients with 2 values each are 48 values, two to a word. An ASSERT, because
  // the lines below read the words by index.
  ASSERT_EQ(form.size(), 12u + 24);
  const uint32_t header[] = {36, 0x16020,    100,           6,           4,       2,
                             3,  word(1.4f), word(0.8333f), word(4.63f), word(6), 48};
  EXPECT_TRUE(std::equal(std::begin(header), std::end(header), form.begin()));
  EXPECT_EQ(int16_t(form[12]), compact.data()[0]);
  EXPECT_EQ(int16_t(form[12] >> 16), compact.data()[1]);

  kgc_APhReducedCueArr reduced = reducedArray(10, 12);
  reduced.copy(compact);
  const Template small = templateOf(reduced);
  // 528 bits fill 16.5 words, and the half word counts as a whole one.
  ASSERT_EQ(small.size(), 11u + 17);  // 24 * 22 bits
  // Shorter by a word than the compact header: the widths of magnitude and phase share one word,
  // levels and directions another. The last two words are the number of jets and of data words.
  const uint32_t smallHeader[] = {
      28,      0x16022, 100, 10 | 12 << 16, 2 | 3 << 16, word(1.4f), word(0.8333f), word(4.63f),
      word(6), 4,       17};
  EXPECT_TRUE(std::equal(std::begin(smallHeader), std::end(smallHeader), small.begin()));

  kgc_APhCompactCueArr back, unpacked, read;
  EXPECT_EQ(back.memRead(form.data(), int32_t(form.size())), 36);
  EXPECT_EQ(templateOf(back), form);
  kgc_APhReducedCueArr smallBack;
  EXPECT_EQ(smallBack.memRead(small.data(), int32_t(small.size())), 28);
  EXPECT_EQ(templateOf(smallBack), small);
  unpacked.copy(reduced);
  // A compact array also reads the reduced form and unpacks it, with the same result as copying
  // the reduced array. The other way round is refused below.
  read.memRead(small.data(), int32_t(small.size()));
  EXPECT_EQ(templateOf(read), templateOf(unpacked));
  EXPECT_EQ(templateOf(kgc_APhCompactCueArr()).size(), 12u);
  EXPECT_EQ(templateOf(kgc_APhReducedCueArr()).size(), 11u);

  EXPECT_FATAL(smallBack.memRead(form.data(), 36));
  // The template is taken by value, so each damage starts from a whole one.
  const auto refuses = [&](Template damaged, size_t at, uint32_t value) {
    damaged[at] = value;
    EXPECT_FATAL(read.memRead(damaged.data(), int32_t(damaged.size())))
        << "word " << at << " = " << value;
  };
  // In turn: a length beyond the words given, a length too short for the data, another class,
  // another third word, and counts of values that are not 4 * 6 * 2.
  refuses(form, 0, 37);
  refuses(form, 0, 35);
  refuses(form, 1, 0x16021);
  refuses(form, 2, 101);
  refuses(form, 11, 47);
  refuses(form, 11, uint32_t(-48));
  // Magnitudes have at most 14 bits, and phases need at least one. Five jets would take 660 bits,
  // so 21 words where 17 are stored; 18 data words would pass the end of the template.
  refuses(small, 3, 15 | 12 << 16);
  refuses(small, 3, 10);
  refuses(small, 9, 5);  // more jets than there is data for
  refuses(small, 10, 18);
}

TEST(ReducedJets, KeepTheUpperBits) {
  atEveryVectorLevel([] {
    struct Case {
      int32_t absBits, phsBits;
      int16_t magnitude;
      int32_t phase, keptMagnitude, keptPhase;
    };
    // Values are rounded to the nearest step, halves upwards. With 8 bits a magnitude has steps of
    // 64, so 100 becomes 128 and 95 becomes 64. A magnitude rounded past the top stays at the
    // largest step, 255 * 64 = 16320, whereas a phase wraps round to 0.
    static constexpr Case cases[] = {
        {14, 16, 12345, 54321, 12345, 54321},
        {8, 16, 100, 0, 128, 0},
        {8, 8, 95, 0x1280, 64, 0x1300},
        {1, 1, 4096, 0x4000, 8192, 0x8000},
        {1, 1, 4095, 0xC000, 0, 0},
        {14, 16, 16384, 0, 16383, 0},     // the whole energy of a jet
        {8, 4, 16384, 0xFFFF, 16320, 0},  // rounded up to a full turn: 0
        {5, 16, 16383, 0xFFFF, 15872, 0xFFFF},
    };
    for (const Case& c : cases) {
      kgc_APhReducedCueArr reduced = reducedArray(c.absBits, c.phsBits);
      // The zeros between two equal coefficients would show any bits that spill over from a
      // neighbour.
      reduced.copy(compactOf({c.magnitude, int16_t(c.phase), 0, 0, c.magnitude, int16_t(c.phase)}));
      kgc_APhCompactCueArr back;
      back.copy(reduced);
      const int phase = int16_t(c.keptPhase);
      EXPECT_EQ(valuesOf(back),
                (std::vector<int>{c.keptMagnitude, phase, 0, 0, c.keptMagnitude, phase}))
          << c.absBits << " " << c.phsBits << " " << c.magnitude << " " << c.phase;
    }
  });
}

// All widths, so that coefficients begin at every bit of a word.
TEST(ReducedJets, FillTheirWordsWithoutGaps) {
  atEveryVectorLevel([] {
    std::mt19937 random(3);
    // 37 coefficients are more than the 32 bits of a word: with an odd width, 32 in a row begin at
    // 32 different bits.
    std::vector<int16_t> values(2 * 37);
    for (int32_t absBits = 1; absBits <= 14; ++absBits)
      for (int32_t phsBits = 1; phsBits <= 16; ++phsBits) {
        for (size_t i = 0; i < values.size(); i += 2) {
          // Only the bits that will be kept are set, so rounding changes nothing and the way back
          // must be exact.
          values[i] = int16_t(random() % (1u << absBits) << (14 - absBits));
          values[i + 1] = int16_t(uint16_t(random() % (1u << phsBits) << (16 - phsBits)));
        }
        kgc_APhReducedCueArr reduced = reducedArray(absBits, phsBits);
        const kgc_APhCompactCueArr source = compactOf(values);
        reduced.copy(source);
        const int32_t bits = absBits + phsBits;
        // The header has 11 words and the data is rounded up to whole words: at 1 + 1 bits, 74
        // bits take 3.
        ASSERT_EQ(reduced.memSize(), 11 + (37 * bits + 31) / 32);
        const Template form = templateOf(reduced);
        for (int32_t i = 0; i < 37; ++i)
          for (int32_t bit = 0; bit < bits; ++bit) {
            // Coefficient i begins at bit i * bits, magnitude first and phase above it, both from
            // their lowest kept bit on. With 10 + 12 bits, the phase of coefficient 1 begins at
            // bit 32, so in the next word.
            const int32_t at = i * bits + bit;
            const uint32_t expected =
                bit < absBits ? uint16_t(values[size_t(2 * i)]) >> (14 - absBits + bit)
                              : uint16_t(values[size_t(2 * i + 1)]) >> (16 - bits + bit);
            ASSERT_EQ(form[size_t(11 + at / 32)] >> at % 32 & 1, expected & 1);
          }
        kgc_APhCompactCueArr back;
        back.copy(reduced);
        ASSERT_EQ(valuesOf(back), valuesOf(source));
      }
  });
}

TEST(ReducedJets, TakeMissingWordsAsZero) {
  atEveryVectorLevel([] {
    kgc_APhReducedCueArr jets;
    // Three coefficients of 30 bits need three words, but the text has one, with all bits set. The
    // first coefficient takes 30 of them, the second gets the last two as magnitude 3, and the
    // rest reads as 0.
    jets.readFromString(
        "kgc_APhReducedCueArr kgc_APhReducedCueArr version = 1.00 abs bits = 14 phs bits = 16 "
        "levels = 1 directions = 3 maximum = 0 factor = 0 sigma = 0 cues = 1 precision = 0 "
        "data = kbs_IntArr size = 1 ( -1 )");
    kbs_ShortArr values;
    jets.unpack(values);
    EXPECT_EQ(std::vector<int>(values.begin(), values.end()),
              (std::vector<int>{16383, -1, 3, 0, 0, 0}));
    // Taking out a single jet is stricter than unpacking the whole array.
    EXPECT_FATAL(jets.element(0));
  });
}

}  // namespace

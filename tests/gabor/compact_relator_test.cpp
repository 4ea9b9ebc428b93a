/*
 * Checks packed-jet comparison at two depths. Scalar fixed-point functions here restate the phase
 * and magnitude scores, and kgc_CompactScorer must equal them exactly at every vector level that
 * atEveryVectorLevel runs. Above that, kgc_APhCompactCueArrRelator is held against the float
 * relator, against itself on objects, templates and lists, and against layouts it must refuse. The
 * relator keeps wave vectors between calls, so in several tests the order of comparisons is itself
 * what is tested.
 */
#include "cue/cue_arr.h"
#include "gabor/compact_jet_relator.h"
#include "gabor/jet_array_relator.h"
#include "gabor/jet_similarity.h"
#include "make_jets.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"
#include "support/vector_levels.h"

namespace {

// One jet after the other and one coefficient after the other, as the numbers are defined.
int32_t mul(int32_t a, int32_t b) { return int32_t(uint32_t(a) * uint32_t(b)); }
// Like mul, this goes through uint32_t because overflow wraps there, while it is undefined for
// int32_t. Large magnitudes do overflow the sums below, and the exact comparison needs the wrapped
// value.
int32_t add(int32_t a, int32_t b) { return int32_t(uint32_t(a) + uint32_t(b)); }
int32_t sub(int32_t a, int32_t b) { return int32_t(uint32_t(a) - uint32_t(b)); }

// Estimates the displacement from the last level to the first, then scores all coefficients at
// that displacement. Numbers come in pairs: magnitude and phase in a and b, x and y in waves.
// Phases have 65536 steps a turn, wave vectors 12 fractional bits, and dx and dy 10. Magnitudes
// are scaled so that a jet of norm 16384 scores about 1 against itself.
float plainPhaseScore(const int16_t* a, const int16_t* b, const int16_t* waves, int32_t levels,
                      int32_t directions) {
  const int32_t size = levels * directions;
  // A single coefficient can't determine two components of a displacement, so such jets score 0.
  if (size < 2) return 0;
  int32_t dx = 0, dy = 0, sxx = 0, sxy = 0, syy = 0, sxu = 0, syu = 0;
  const auto error = [&](int32_t j, int32_t p) {
    // 163 / 1024 is about 1 / (2 pi) and turns p, in radians times 65536, into phase steps. The
    // cast to int16_t wraps the rest into half a turn either way: a difference of 40000 becomes
    // -25536.
    return int16_t(a[2 * j + 1] - b[2 * j + 1] - (mul(p, 163) >> 10));
  };
  // The last level has the shortest wave vectors, so its phases stay unambiguous over the longest
  // way. Each finer level then only needs the estimate so far to pick the right turn. The sums
  // aren't reset, so earlier levels keep their weight.
  for (int32_t level = levels - 1; level >= 0; --level) {
    for (int32_t j = (level + 1) * directions - 1; j >= level * directions; --j) {
      const int32_t kx = waves[2 * j], ky = -waves[2 * j + 1];
      const int32_t p = add(mul(kx, dx), mul(ky, dy)) >> 6;
      // 3217 / 512 is about 2 pi, which brings the error back to radians. Adding p gives the whole
      // phase difference rather than the remainder, as the equations are solved for the whole
      // displacement. The last shift leaves 12 fractional bits.
      const int32_t u = add(error(j, p) * 3217 >> 9, p) >> 4;
      const int32_t w = (a[2 * j] * b[2 * j] + 8192) >> 14;
      const int32_t wx = mul(kx, w) >> 14, wy = mul(w, ky) >> 14;
      sxu = add(sxu, mul(u, wx) >> 2);
      syu = add(syu, mul(u, wy) >> 2);
      sxx = add(sxx, mul(kx, wx) >> 2);
      sxy = add(sxy, mul(wx, ky) >> 2);
      syy = add(syy, mul(wy, ky) >> 2);
    }
    // The shift keeps the products below in range and shrinks by one every two levels: 8 at level
    // 4, 10 at level 0. From level 21 on it would be negative without the max; the case of 24
    // levels gets there.
    const int32_t t = std::max(0, 10 - (level + 1) / 2);
    const int32_t m11 = sxx >> t, m12 = sxy >> t, m22 = syy >> t;
    const int32_t det = sub(mul(m11, m22), mul(m12, m12)) >> 6;
    // Wave vectors on one line leave the equations without a unique solution. The estimate of the
    // coarser levels then stays, and the division below never sees a zero.
    if (det == 0) continue;
    const int32_t v1 = sxu >> t, v2 = syu >> t;
    // The quotient has 30 fractional bits. With 6 bits dropped from det, 10 from the numerator and
    // 16 after the product, 30 + 6 - 10 - 16 = 10 remain for dx and dy.
    const int32_t q = 0x40000000 / det;
    dx = mul(sub(mul(m22, v1), mul(m12, v2)) >> 10, q) >> 16;
    dy = mul(q, sub(mul(v2, m11), mul(m12, v1)) >> 10) >> 16;
  }
  int32_t sum = 0;
  for (int32_t j = 0; j < size; ++j) {
    const int32_t p = sub(mul(waves[2 * j], dx), mul(waves[2 * j + 1], dy)) >> 6;
    const int32_t theta = error(j, p) * 3217 >> 13;
    const int32_t mm = a[2 * j] * b[2 * j] >> 16;
    // The cosine is taken as 1 - theta * theta / 2. Theta has 12 fractional bits, so its square
    // has 24, and the shift leaves 13. For large errors the value falls below -1, unlike a real
    // cosine.
    const int32_t cosine = sub(1 << 24, mul(theta, theta) >> 1) >> 11;
    sum = add(sum, add(mul(cosine, mm), 4) >> 3);
  }
  return float(sum) * 4 / 16777216;
}

// Uses the same scale as the phase score and leaves the phases out. For norm 16384 the sum is
// 2^28; shifted by 6 and times 4 it is 2^24, which gives 1.
float plainMagnitudeScore(const int16_t* a, const int16_t* b, int32_t size) {
  int32_t sum = 0;
  for (int32_t j = 0; j < size; ++j) sum = add(sum, a[2 * j] * b[2 * j]);
  return float(add(sum, 32) >> 6) * 4 / 16777216;
}

// Rounds to 12 fractional bits, so 1.4 becomes 5734. A component must stay below 8 to fit int16_t.
std::vector<int16_t> wavesOf(const kgc_GaborParam& bank) {
  std::vector<int16_t> waves;
  for (const kts_Float2DVec& k : bank.kArr) {
    waves.push_back(int16_t(std::lrint(4096 * k.x)));
    waves.push_back(int16_t(std::lrint(4096 * k.y)));
  }
  return waves;
}

// Templates come from outside: their numbers need not be those of jets.
TEST(CompactScorer, GivesTheScoresOfThePlainSteps) {
  struct Case {
    int32_t levels, directions, cues;
  };
  // The cases include a single coefficient, which scores 0, single directions, whose wave vectors
  // lie on one line, and jet counts such as 17 and 33 that leave one over after groups of four or
  // more.
  static constexpr Case cases[] = {{5, 8, 68}, {1, 1, 5},  {1, 2, 3},  {2, 1, 17}, {3, 5, 16},
                                   {4, 4, 33}, {24, 2, 9}, {1, 40, 4}, {7, 3, 1}};
  std::mt19937 random(1);
  atEveryVectorLevel([&] {
    // One scorer serves all cases of a vector level, so nothing of a larger layout may leak into
    // the next, smaller one.
    kgc_CompactScorer scorer;
    for (const Case& c : cases)
      for (const int32_t largest : {4000, 16384, 65535}) {
        SCOPED_TRACE(testing::Message()
                     << c.levels << " x " << c.directions << " x " << c.cues << ", " << largest);
        const int32_t size = c.levels * c.directions;
        const std::vector<int16_t> waves = wavesOf(faceBank(c.levels, c.directions));
        std::vector<int16_t> a(size_t(2 * size * c.cues)), b(a.size());
        for (size_t i = 0; i < a.size(); i += 2) {
          // With 65535 as the largest, values above 32767 turn negative here, which no real
          // magnitude is.
          a[i] = int16_t(random() % uint32_t(largest + 1));
          b[i] = int16_t(random() % uint32_t(largest + 1));
          a[i + 1] = int16_t(random());
          // Some differ little, so that their displacements are estimated well.
          b[i + 1] = int16_t(i % 3 ? a[i + 1] + int32_t(random() % 4000) : int32_t(random()));
        }
        scorer.setProbe({a.data(), c.levels, c.directions, c.cues});
        const float* phases = scorer.phaseScores(b.data(), waves.data());
        for (int32_t i = 0; i < c.cues; ++i)
          ASSERT_EQ(phases[i], plainPhaseScore(&a[size_t(2 * size * i)], &b[size_t(2 * size * i)],
                                               waves.data(), c.levels, c.directions));
        const float* magnitudes = scorer.magnitudeScores(b.data());
        for (int32_t i = 0; i < c.cues; ++i)
          ASSERT_EQ(magnitudes[i],
                    plainMagnitudeScore(&a[size_t(2 * size * i)], &b[size_t(2 * size * i)], size));
      }
  });
}

// The float relator is the reference: both must give nearly 1 for jets moved by a known way. For
// (-1.5, 3), about 3.35 long, the finest waves of length 1.4 can turn by 4.7, more than pi, but
// the coarsest of about 0.675 only by 2.3.
TEST(CompactRelator, ScoresAsTheFloatRelatorDoes) {
  std::mt19937 random(2);
  kgc_APhHomCueArr jets = randomJets(random, faceBank(), 20);
  for (int32_t i = 0; i < jets.size(); ++i) {
    // This must be a copy, since element gives out one view that the next call points elsewhere.
    kgc_APhCue jet = jets.element(i);
    jet.normalize();
    jets.setCue(i, jet);
  }
  const kgc_APhCompactCueArr compact = compactJets(jets);
  kgc_APhCompactCueArrRelator relator;
  const kgc_DispCueArrThrRelator exact;
  EXPECT_NEAR(relator.relate(compact, compact), 1, 1e-2);  // each coefficient is cut off
  for (const auto& [dx, dy] : {std::pair(0.7f, -0.4f), {2.f, 1.f}, {-1.5f, 3.f}}) {
    const kgc_APhHomCueArr moved = movedJets(jets, dx, dy);
    EXPECT_NEAR(exact.relate(moved, jets), 1, 1e-3);
    EXPECT_NEAR(relator.relate(compactJets(moved), compact), 1, 1e-2);
  }
  const kgc_APhHomCueArr others = randomJets(random, faceBank(), 20);
  const float low = relator.relate(compact, compactJets(others));
  EXPECT_LT(low, 0.7);
  relator.threshold = 2;  // every jet scores less
  EXPECT_EQ(relator.relate(compact, compact), 0);
  relator.threshold = 0;
  relator.useDispSim = false;
  EXPECT_NEAR(relator.relate(compact, compact), 1, 2e-3);
  // movedJets changes only phases, so even 30 pixels don't matter once magnitudes alone count.
  EXPECT_NEAR(relator.relate(compact, compactJets(movedJets(jets, 30, 0))), 1, 2e-3);
}

// The same pair in all forms that a comparison takes, in turn with others.
TEST(CompactRelator, TakesObjectsTemplatesAndLists) {
  std::mt19937 random(3);
  const kgc_GaborParam bank = faceBank(4, 6);
  std::vector<kgc_APhCompactCueArr> arrays;
  for (int i = 0; i < 3; ++i) arrays.push_back(compactJets(randomJets(random, bank, 9)));
  // Packing into fewer bits loses digits. The reduced array is therefore compared with its own
  // unpacked form, not with arrays[1].
  kgc_APhReducedCueArr reduced = reducedArray(9, 7);
  reduced.copy(arrays[1]);
  kgc_APhCompactCueArr unpacked;
  unpacked.copy(reduced);

  const kgc_APhCompactCueArrRelator relator;
  const auto mem = [&](const Template& a, const Template& b) {
    return relator.relateMem(a.data(), int32_t(a.size()), b.data(), int32_t(b.size()));
  };
  const float score01 = relator.relate(arrays[0], arrays[1]);
  const float score02 = relator.relate(arrays[0], arrays[2]);
  const float scoreReduced = relator.relate(arrays[0], unpacked);
  // Were these equal, a mix-up of the second and third array would go unnoticed below.
  EXPECT_NE(score01, score02);
  EXPECT_EQ(relator.relate(arrays[0], reduced), scoreReduced);
  EXPECT_EQ(relator.relate(reduced, arrays[0]), relator.relate(unpacked, arrays[0]));
  const Template a = templateOf(arrays[0]), b = templateOf(arrays[1]), c = templateOf(arrays[2]);
  EXPECT_EQ(mem(a, b), score01);
  EXPECT_EQ(mem(a, c), score02);
  EXPECT_EQ(mem(a, templateOf(reduced)), scoreReduced);
  EXPECT_EQ(mem(b, a), relator.relate(arrays[1], arrays[0]));

  kvc_CueArr list;
  for (const int i : {1, 2}) list.elements.appendEmpty().setClone(arrays[size_t(i)]);
  // A list scores as its best member, not as an average.
  const float best = std::max(score01, score02);
  EXPECT_EQ(relator.relate(arrays[0], list), best);
  EXPECT_EQ(mem(a, templateOf(list)), best);
  Template words = {0, 0x15007, 2};  // the form that counts words
  words.insert(words.end(), b.begin(), b.end());
  words.insert(words.end(), c.begin(), c.end());
  // The total length is known only after both templates are appended.
  words[0] = uint32_t(words.size());
  EXPECT_EQ(mem(a, words), best);

  kvc_CueArr nested;
  nested.elements.appendEmpty().setClone(list);
  nested.elements.appendEmpty().setClone(arrays[0]);
  EXPECT_EQ(mem(templateOf(nested), a), relator.relate(nested, arrays[0]));
  // The nested list holds arrays[0] itself, so the best match is the comparison with itself.
  EXPECT_EQ(relator.relate(nested, arrays[0]), relator.relate(arrays[0], arrays[0]));
  EXPECT_EQ(relator.relate(kvc_CueArr(), arrays[0]), 0);
  EXPECT_EQ(relator.relate(kgc_APhCompactCueArr(), kgc_APhCompactCueArr()), 0);
}

TEST(CompactRelator, RefusesTemplatesOfAnotherLayout) {
  std::mt19937 random(4);
  const kgc_APhCompactCueArrRelator relator;
  const auto array = [&](int32_t levels, int32_t directions, int32_t cues) {
    return compactJets(randomJets(random, faceBank(levels, directions), cues));
  };
  const kgc_APhCompactCueArr a = array(3, 4, 5);
  // The second array may hold more jets than the first, here 6 against 5. Fewer, as in the 4
  // below, are refused.
  relator.relate(a, array(3, 4, 6));
  const Template empty = {12, 0x16020, 100, 0, INT32_MAX, 0, 0, 0, 0, 0, 0, 0};
  EXPECT_EQ(relator.relateMem(empty.data(), 12, empty.data(), 12), 0);
  Template uneven = templateOf(a);
  relator.relate(a, a);
  uneven[3] = 11;  // a block size that isn't levels x directions, of jets just compared
  EXPECT_FATAL(relator.relateMem(uneven.data(), int32_t(uneven[0]), templateOf(a).data(),
                                 int32_t(uneven[0])));
  EXPECT_FATAL(relator.relate(a, array(3, 4, 4)));
  // 4 x 3 gives the same 12 coefficients as 3 x 4, so comparing block sizes alone wouldn't notice.
  EXPECT_FATAL(relator.relate(a, array(4, 3, 5)));
  EXPECT_FATAL(relator.relate(a, kgc_APhCue()));
}

// The relator takes wave vectors from the first comparison of a layout and keeps them while levels
// and directions stay the same, even if the bank's factor differs. Scores thus depend on what was
// compared before.
TEST(CompactRelator, KeepsItsWaveVectorsUntilTheLayoutChanges) {
  std::mt19937 random(5);
  const auto arrayOf = [&](double factor, int32_t levels = 4, int32_t directions = 4) {
    kgc_GaborParam bank;
    bank.init(levels, directions, 1.4, factor, 4, 5);
    return randomJets(random, bank, 6);
  };
  const kgc_APhHomCueArr steep = arrayOf(0.6), flat = arrayOf(0.95);
  const kgc_APhCompactCueArr a = compactJets(steep), b = compactJets(movedJets(steep, 2, 1));
  kgc_APhCompactCueArrRelator relator;
  const float fresh = relator.relate(a, b);
  relator.relate(compactJets(flat), compactJets(flat));
  EXPECT_EQ(relator.relate(a, b), fresh);

  kgc_APhCompactCueArrRelator other;
  other.relate(compactJets(flat), compactJets(flat));
  EXPECT_LT(other.relate(a, b), fresh);  // with the wave vectors of the flat bank
  kgc_APhCompactCueArrRelator switched;
  switched.useDispSim = false;
  // The vectors are taken even while only magnitudes count, so switching displacement on later
  // still uses those of the flat bank.
  switched.relate(compactJets(flat), compactJets(flat));
  switched.useDispSim = true;
  EXPECT_EQ(switched.relate(a, b), other.relate(a, b));
  for (const auto& jets : {arrayOf(0.6, 3, 4), arrayOf(0.6, 4, 8)}) {
    kgc_APhCompactCueArrRelator changed;
    // Going through another layout drops the flat bank's vectors, and the next 4 x 4 comparison
    // takes those of a.
    for (const auto* each : {&flat, &jets}) changed.relate(compactJets(*each), compactJets(*each));
    EXPECT_EQ(changed.relate(a, b), fresh);
  }
  kgc_DispCueArrThrRelator thresholds;
  // Copying settings from another relator also drops the kept vectors.
  other.copy(thresholds);
  EXPECT_EQ(other.relate(a, b), fresh);
}

TEST(CompactRelator, ReadsOldForms) {
  kgc_APhCompactCueArrRelator relator;
  relator.useDispSim = false;
  // This text has no entry for useDispSim, which is set to false before and must be false after.
  relator.readFromString(
      "kgc_APhCompactCueArrRelator kgc_APhCompactCueArrRelator version = 1.00\n"
      "threshold = 0.25");
  EXPECT_EQ(relator.threshold, 0.25f);
  EXPECT_FALSE(relator.useDispSim);
}

TEST(CompactRelator, Fingerprint) {
  atEveryVectorLevel([] {
    std::vector<int16_t> a, b;
    uint32_t state = 1;
    const auto next = [&](uint32_t limit) {
      // The limit must be a power of two for the mask to work. The low 8 bits are dropped because
      // they repeat soonest in such a generator.
      return (state = state * 1664525 + 1013904223) >> 8 & (limit - 1);
    };
    for (int32_t i = 0; i < 2 * 40 * 50; ++i) {
      a.push_back(int16_t(next(i % 2 ? 65536 : 8192)));
      b.push_back(int16_t(i % 2 ? a.back() + int32_t(next(8192)) : int32_t(next(8192))));
    }
    std::vector<int16_t> waves;
    // Integer wave vectors from -1000 to 3970 keep floating-point rounding out of the bits
    // compared.
    for (int32_t i = 0; i < 80; ++i) waves.push_back(int16_t(i * 71 % 5000 - 1000));
    kgc_CompactScorer scorer;
    scorer.setProbe({a.data(), 5, 8, 50});
    expectBits("gabor packed jet scores", scorer.phaseScores(b.data(), waves.data()), 50);
  });
}

}  // namespace

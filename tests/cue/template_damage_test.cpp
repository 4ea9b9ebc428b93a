// Templates come from outside. Whatever their words say, reading and comparing them ends normally
// or on the fatal path, and nothing outside the words given is read: each template lies between
// two pages that may not be touched.
#include <gtest/gtest.h>

#include "cue/bits/bit_cue.h"
#include "cue/bits/bit_vec_arr_cue.h"
#include "cue/compact/compact_relator.h"
#include "cue/composite/fused_cue.h"
#include "cue/composite/fused_relator.h"
#include "cue/composite/siv_cue.h"
#include "cue/composite/twin_cue.h"
#include "cue/composite/twin_relators.h"
#include "cue/cue_arr.h"
#include "cue/make_cues.h"
#include "cue/template_form.h"
#include "support/children.h"
#include "support/fenced.h"

namespace {

// The cue tells which class has to read the form back. checkWord is the place of the sum in the
// form, which differs from class to class and is needed to seal a damaged form again.
struct Sample {
  krt_TmplPtr<kvc_Cue> cue;
  Template form;
  size_t checkWord;
};

const std::vector<Sample>& samples() {
  static const std::vector<Sample> all = [] {
    std::vector<Sample> made;
    const auto add = [&](const kvc_Cue& cue, size_t checkWord) {
      // Stores a copy, because arr, fused and twin below are changed and added again or used
      // further.
      const auto copy = kvc_Cue::create(cue.classId());
      copy->copy(cue);
      made.push_back({copy, templateOf(cue), checkWord});
    };
    std::mt19937 random(4);
    const std::vector<float> values = randomValues(random, 70);
    for (const int32_t bits : {4, 5, 6, 8, 11, 16}) add(compactCue(values, bits), 9);
    add(quantisedCue({1, 2, 3, 4, 5, 6, 7, 8, 9}), 10);
    kvc_CueArr arr;
    // Takes the samples 0, 3 and 6: compact cues of 4 and 8 bits and the quantised one. The
    // samples made so far must therefore keep their order.
    for (size_t i = 0; i < 3; ++i) arr.elements.appendEmpty().setClone(*made[i * 3].cue);
    add(arr, 3);
    // Copied first, so that the array gets an array inside it rather than itself.
    const kvc_CueArr inner = arr;
    arr.elements.appendEmpty().setClone(inner);
    add(arr, 3);

    qfr_SivCue bitVectors;
    for (int i = 0; i < 3; ++i) {
      bitVectors.vecArr.appendEmpty().setClone(qfh_BitCue(floatCue(values).vec));
      bitVectors.wgtArr.append(0.25f);
    }
    const qfh_BitVecArrCue bits(bitVectors);
    // Here the sum is the last word, so its place follows from the size.
    add(bits, size_t(bits.memSize() - 1));
    qfr_FusedCue fused;
    fused.cueArr.appendEmpty().setClone(*made[0].cue);
    fused.cueArr.appendEmpty().setClone(bits);
    add(fused, 4);
    qfh_TwinCue twin;
    twin.first = fused.cueArr[0];
    // The twin is added with its first half alone and then with both. The size is asked for again,
    // as the second half moves the sum.
    add(twin, size_t(twin.memSize() - 1));
    twin.second = fused.cueArr[1];
    add(twin, size_t(twin.memSize() - 1));
    return made;
  }();
  return all;
}

void damage(Template& form, size_t checkWord, std::mt19937& random) {
  // Values at the edges of the integer types, mixed with small counts and with words that intact
  // headers hold, such as the 44 and 0x423002 of an empty quantised cue.
  static constexpr uint32_t numbers[] = {0,          1,       2,       4,       8,     16,
                                         0xffffffff, 17,      0x15007, 0x15010, 32,    0x423002,
                                         0x7fffffff, 1 << 30, 1 << 16, 44,      65536, 0x80000000};
  // Makes up to two changes. With none, the form may still be cut below.
  for (uint32_t n = random() % 3; n > 0; --n) {
    // Most of what matters stands in the first words.
    const size_t at =
        random() % (random() % 4 == 0 ? form.size() : std::min<size_t>(form.size(), 16));
    switch (random() % 4) {
      case 0:
        form[at] ^= 1u << random() % 32;
        break;
      case 1:
        // Adds a multiple of 4 from -16 to 16; the unsigned sum wraps, so this also works
        // downwards.
        form[at] += random() % 9 * 4 - 16;
        break;
      default:
        form[at] = numbers[random() % std::size(numbers)];
    }
  }
  // Cuts the form in a quarter of the cases, but leaves at least one word.
  if (random() % 4 == 0) form.resize(random() % form.size() + 1);
  // Half the forms get a length that agrees with their words. Otherwise a cut form would mostly
  // fail on its length and never reach the later checks.
  if (random() % 2 == 0) form[0] = uint32_t(form.size()) * 4;
  if (random() % 4 != 0 && checkWord < form.size()) {  // damage that the sum doesn't show
    form[checkWord] = 0;
    // This has to come last, since the sum covers the changes made above.
    kvc_sealTemplate(form.data(), int32_t(form.size()), int32_t(checkWord));
  }
}

TEST(DamagedTemplate, IsNeverReadBeyondItsWords) {
  const char* wanted = std::getenv("IDREL_DAMAGES");
  qqc_Relator quantised;
  // The quantised sample has 9 words of 8 codes, hence 72 weights.
  RelatorText{.weights = std::vector<float>(72, 1.0f), .groupFraction = "0.5"}.readInto(quantised);
  ASSERT_FALSE(samples().empty());  // made before the children start
  const kvc_Relator plain;
  const kvc_CompactCueRelator compact;
  const qfh_BitVecArrCueRelator bits;
  qfr_FusedRelator fused;
  qfh_TwinRelator twin;
  // The parts stand in the order of the samples: the compact cue first, the bit vectors second.
  fused.relatorArr.appendEmpty() = twin.firstRelator = kbs_ObjectRef(compact);
  fused.relatorArr.appendEmpty() = twin.secondRelator = kbs_ObjectRef(bits);
  fused.weightArr.append(1).append(1);
  twin.fusion.upperThr1 = 1;  // so that the second half is always compared
  const kvc_Relator* relators[] = {&plain, &compact, &quantised, &bits, &fused, &twin};

  const auto work = [&](int i) {
    // The number of the run is the seed, so a failing run can be repeated alone.
    std::mt19937 random{uint32_t(i)};
    const Sample& sample = samples()[random() % samples().size()];
    // Half the time the choice is among one sample, the first, and otherwise among them all.
    const Sample& other = samples()[random() % (random() % 2 ? samples().size() : 1)];
    Template form = sample.form;
    damage(form, sample.checkWord, random);
    const Fenced a(form, random() % 4 != 0), b(random() % 2 ? other.form : sample.form, true);
    const int32_t words = int32_t(form.size());
    // This form is undamaged, so its own length can be trusted; for the damaged one the real
    // number of words is passed.
    const int32_t otherWords = int32_t(b.words[0] / 4);

    // Reading, writing and comparing share one call, as each needs the cue that was read before.
    survives([&] {
      const auto cue = kvc_Cue::create(sample.cue->classId());
      cue->memRead(a.words, words);
      templateOf(*cue);
      cue->similarity(*cue);
    });
    for (const kvc_Relator* relator : relators) {
      survives([&] { relator->relateMem(a.words, words, b.words, otherWords); });
      survives([&] { relator->relateMem(b.words, otherWords, a.words, words); });
      // Against itself a damaged form passes the checks for likeness, so the damage gets further
      // into the comparison.
      survives([&] { relator->relateMem(a.words, words, a.words, words); });
    }
    survives([&] { quantised.imageStampMem(a.words, words); });
  };
  // The variable sets the number of runs in hundreds.
  inChildren(wanted ? 100 * std::atoi(wanted) : 500, work,
             [](int i) { return "damage " + std::to_string(i); });
}

}  // namespace

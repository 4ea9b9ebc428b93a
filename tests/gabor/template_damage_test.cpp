// Templates of jets come from outside, and have no check word that would find damage. Whatever
// their words say, reading and comparing them ends normally or on the fatal path, and nothing
// outside the words given is read.
#include "cue/cue_arr.h"
#include "gabor/compact_jet_relator.h"
#include "make_jets.h"
#include "support/children.h"
#include "support/fenced.h"

namespace {

// Whole templates to start from, made once: compact, reduced with narrow and with full widths, a
// list, a list within a list, and one wrapped by hand.
const std::vector<Template>& samples() {
  static const std::vector<Template> all = [] {
    std::mt19937 random(1);
    const kgc_APhCompactCueArr compact = compactJets(randomJets(random, faceBank(3, 4), 5));
    kgc_APhReducedCueArr small = reducedArray(5, 6), large = reducedArray(14, 16);
    small.copy(compact);
    large.copy(compact);
    kvc_CueArr list;
    for (const kvc_Cue* cue :
         {static_cast<const kvc_Cue*>(&compact), static_cast<const kvc_Cue*>(&small)})
      list.elements.appendEmpty().setClone(*cue);
    kvc_CueArr nested = list;
    nested.elements.appendEmpty().setClone(list);
    std::vector<Template> made;
    for (const kvc_Cue* cue :
         {static_cast<const kvc_Cue*>(&compact), static_cast<const kvc_Cue*>(&small),
          static_cast<const kvc_Cue*>(&large), static_cast<const kvc_Cue*>(&list),
          static_cast<const kvc_Cue*>(&nested)})
      made.push_back(templateOf(*cue));
    // Three words in front of the compact template, the first of them the length of the whole,
    // which is set once everything is in.
    Template words = {0, 0x15007, 1};
    words.insert(words.end(), made[0].begin(), made[0].end());
    words[0] = uint32_t(words.size());
    made.push_back(words);
    return made;
  }();
  return all;
}

// Changes up to three words, or none, so whole templates are tried as well.
void damage(Template& form, std::mt19937& random) {
  static constexpr uint32_t numbers[] = {0,       1,          2,          3,          100,
                                         0x15007, 0x16020,    0x16022,    0xffffffff, 0x7fffffff,
                                         1 << 16, 0x80000000, 0x10000000, 0x0010000e, 0x20002};
  for (uint32_t n = random() % 4; n > 0; --n) {
    const size_t at =
        random() % (random() % 4 == 0 ? form.size() : std::min<size_t>(form.size(), 16));
    if (random() % 2)
      form[at] = numbers[random() % std::size(numbers)];
    else
      form[at] += random() % 9 - 4;
  }
  // At least one word is left, so the line below can write to the first.
  if (random() % 4 == 0) form.resize(random() % form.size() + 1);
  // Often corrects the length, so that the damage is not stopped at the first word but gets
  // further into the reading.
  if (random() % 3 == 0) form[0] = uint32_t(form.size());
}

TEST(DamagedJetTemplate, IsNeverReadBeyondItsWords) {
  // The variable sets the number of runs in hundreds; without it there are 500.
  const char* wanted = std::getenv("IDREL_DAMAGES");
  kgc_APhCompactCueArrRelator relators[2];
  relators[1].useDispSim = false;
  ASSERT_FALSE(samples().empty());  // made before the children start

  const auto work = [&](int i) {
    // The number of the run is the seed, so a run that fails can be repeated from its name alone.
    std::mt19937 random{uint32_t(i)};
    Template form = samples()[random() % samples().size()];
    damage(form, random);
    const Fenced a(form, random() % 4 != 0);
    const Template& other = samples()[random() % samples().size()];
    const Fenced b(other, true);
    const int32_t words = int32_t(form.size()), otherWords = int32_t(other.size());
    // Takes a cue through all that can follow reading: writing it, comparing it with itself, and
    // copying it to both kinds of array.
    const auto use = [&](kvc_Cue& cue) {
      cue.memRead(a.words, words);
      templateOf(cue);
      relators[0].relate(cue, cue);
      kgc_APhCompactCueArr copy;
      copy.copy(cue);
      kgc_APhReducedCueArr().copy(copy);
    };
    survives([&] { use(*krt_new<kgc_APhCompactCueArr>()); });
    survives([&] { use(*krt_new<kgc_APhReducedCueArr>()); });
    // The damaged words are given once as the first and once as the second side, with and without
    // displacement, straight from memory.
    for (const auto& relator : relators) {
      survives([&] { relator.relateMem(a.words, words, b.words, otherWords); });
      survives([&] { relator.relateMem(b.words, otherWords, a.words, words); });
    }
  };
  inChildren(wanted ? 100 * std::atoi(wanted) : 500, work,
             [](int i) { return "damage " + std::to_string(i); });
}

}  // namespace

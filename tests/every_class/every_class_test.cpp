// Every class of the library: what it writes it reads back, and damaged data never does more than
// end on the fatal path, neither while it is read nor when the object is then put to work.
//
// A class takes part by itself as soon as it can be created, with its default object. When that
// object leaves parts of the stream form out, or cannot be written at all, give the class a richer
// one: its text form in a file tests/samples/FOLDER.txt. A file holds any number of objects with a
// line "===" between them; "#" comments are allowed wherever the text form allows them. A class
// with a sample is tested on its samples only.
//
// IDREL_DAMAGES=5000 makes the long run: that many damages for each object and form instead of a
// few. The bytes that brought a failure are kept in a file, which the message names.
// IDREL_CLASSES=qde_ tests only the classes whose names begin so.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <vector>

#include "every_class/use_object.h"
#include "kernel/basic/object_ref.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "kernel/runtime/module_registry.h"
#include "support/children.h"

namespace {

// Classes that cannot be read back by their nature, and why.
const std::vector<std::pair<std::string, const char*>> exempt = {
    {"kpi_GeneralModule", "has the form of the module that it wraps"},
    {"qfr_SowGrowClusterRelator", "no model file may hold it"},
    {"qfr_AdvancedSowGrowRelator", "no model file may hold it"},
    {"kim_PyramidalImage", "has no stream form"},
    {"kgc_SpcKernel", "has no stream form"},
    {"kgc_SpcTrafo", "has no stream form"},
    {"kgc_FrqTrafo", "has no stream form"},
};

struct Sample {
  const kbs_ClassId* classId;
  std::string text;  // empty: the default object
};

const std::vector<Sample>& samples() {
  static const std::vector<Sample> all = [] {
    std::vector<Sample> found;
    for (const auto& file : std::filesystem::directory_iterator(testPath("samples"))) {
      if (file.path().extension() != ".txt") continue;
      std::ifstream lines(file.path());
      std::string text;
      const auto finish = [&] {
        ksm_MemInStream in(text.data(), text.size(), ksm_TEXT);
        const kbs_ClassId next = kbs_ClassId::peek(in);
        if (next.id != 0)
          found.push_back({&kbs_classById(next.id), text});
        else
          EXPECT_TRUE(in.eof()) << file.path() << ": no class begins with " << text.substr(0, 80);
        text.clear();
      };
      for (std::string line; std::getline(lines, line);)
        line == "===" ? finish() : void(text += line + "\n");
      finish();
    }
    for (int32_t f = 0; f < 2; ++f) {
      const kbs_FamilyId& family = kbs_familyByIndex(f);
      for (int32_t m = 0; m < family.moduleCount; ++m)
        for (int32_t c = 0; c < family.modules[m].classCount; ++c) {
          const kbs_ClassId& classId = family.modules[m].classes[c];
          const bool sampled = std::any_of(found.begin(), found.end(), [&](const Sample& sample) {
            return sample.classId == &classId;
          });
          const bool exempted = std::any_of(exempt.begin(), exempt.end(), [&](const auto& entry) {
            return entry.first == classId.name;
          });
          if (classId.creatable && !sampled && !exempted) found.push_back({&classId, ""});
        }
    }
    if (const char* prefix = std::getenv("IDREL_CLASSES"))
      std::erase_if(found, [&](const Sample& sample) {
        return !std::string_view(sample.classId->name).starts_with(prefix);
      });
    std::sort(found.begin(), found.end(), [](const Sample& a, const Sample& b) {
      return std::pair(a.classId->id, a.text) < std::pair(b.classId->id, b.text);
    });
    return found;
  }();
  return all;
}

krt_TmplPtr<kbs_Object> readBytes(const std::string& bytes, int32_t mode) {
  ksm_MemInStream in(bytes.data(), bytes.size(), mode);
  return kbs_readObject(in);
}

std::string written(const kbs_Object& object, int32_t mode) {
  ksm_MemOutStream out(mode);
  object.write(out);
  return {reinterpret_cast<const char*>(out.data()), size_t(out.size())};
}

// A `fields` that is protected, const or inherited isn't called, and leaves text behind.
krt_TmplPtr<kbs_Object> make(const Sample& sample) {
  if (sample.text.empty()) return krt_adopt(sample.classId->createObject());
  ksm_MemInStream in(sample.text.data(), sample.text.size(), ksm_TEXT);
  const krt_TmplPtr<kbs_Object> object = kbs_readObject(in);
  if (!in.skipBlanks().eof())
    shared().fail(std::string(sample.classId->name) + " leaves a part of its sample unread");
  return object;
}

std::string nameOf(const Sample& sample) {
  return std::string(sample.classId->name) +
         (sample.text.empty() ? ", default object" : ", sample");
}

TEST(EveryClass, ReadsBackWhatItWrites) {
  const auto work = [](int i) {
    const Sample& sample = samples()[size_t(i)];
    const char* step = "making it";
    const auto same = [&](const std::string& a, const std::string& b) {
      if (a == b) return;
      const size_t at =
          size_t(std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin());
      shared().fail(nameOf(sample) + ": " + step + " gives other bytes from " + std::to_string(at) +
                    " on: " + a.substr(at, 60) + " | " + b.substr(at, 60));
    };
    const bool survived = survives([&] {
      const krt_TmplPtr<kbs_Object> object = make(sample);
      step = "writing text";
      const std::string text = written(*object, ksm_TEXT);
      step = "writing binary";
      const std::string binary = written(*object, ksm_BINARY);
      step = "reading text";
      same(text, written(*readBytes(text, ksm_TEXT), ksm_TEXT));
      step = "reading binary";
      const krt_TmplPtr<kbs_Object> back = readBytes(binary, ksm_BINARY);
      same(binary, written(*back, ksm_BINARY));
      step = "text after reading binary";
      same(text, written(*back, ksm_TEXT));
      step = "cloning";
      same(binary, written(*object->clone(), ksm_BINARY));
    });
    if (!survived) shared().fail(nameOf(sample) + ": fatal while " + step);
  };
  inChildren(int(samples().size()), work, [](int i) { return nameOf(samples()[size_t(i)]); });
}

// The samples that useObject cannot put to work although they are undamaged.
bool isFatalInUse(const Sample& sample) {
  static constexpr std::string_view classes[] = {
      // The sample lacks a part, or does not fit the input.
      "kts_FloatVecArr", "kpi_SpcGrpCnv", "kvc_CueArr", "kvc_ExtCue", "kgc_APhSpcCueImg",
      "qfs_LocalMapArr", "qfs_KernelScalarMap", "qfs_Hist2DScalarMap", "qde_LocalPoseDetector",
      // These cues cannot be compared with themselves.
      "kvc_CueGraph", "kvc_ObjectCue", "kgc_AbsNetCue", "kgc_AbsNetGraph", "kgc_APhBunchCue",
      "kgc_APhBunchGraph",
      // These relators need other cues than useRelator gives them.
      "kvc_GraphImageRelator", "kvc_DispSimRelator", "kvc_ScanDispGraphImageRelator",
      "kgc_DispGraphImageRelator", "kgc_APhCompactCueArrRelator",
      // These features judge only integral images. They run in the samples of their detectors.
      "qpf_SatFeature", "qpf_CompactRectFeature", "qpf_PyramidSatFeature", "qpf_PoseFeature"};
  return std::count(std::begin(classes), std::end(classes), sample.classId->name) > 0;
}

// Modules release their buffers between pictures, and must then set themselves up again.
TEST(EveryClass, WorksOnAfterReleasingItsBuffersAndCanBeCleared) {
  const auto work = [](int i) {
    const Sample& sample = samples()[size_t(i)];
    if (sample.classId == &kbs_classByName("kbs_ObjectFList")) return;  // Its files don't exist.
    krt_TmplPtr<kbs_Object> object;
    const bool works = survives([&] { useObject(*(object = make(sample))); });
    if (works == isFatalInUse(sample))
      shared().fail(nameOf(sample) + (works ? " works, but is listed as fatal" : " is fatal"));
    if (!works) return;
    const bool survived = survives([&] {
      const std::string before = written(*object, ksm_BINARY);
      object->releaseBuffers();
      object->resolveRefs();
      if (written(*object, ksm_BINARY) != before) shared().fail(nameOf(sample) + " has changed");
      useObject(*object);
      object->clear();
    });
    if (!survived) shared().fail(nameOf(sample) + ": fatal");
    survives([&] { useObject(*object); });  // Without its parts it may be fatal, but not crash.
  };
  inChildren(int(samples().size()), work, [](int i) { return nameOf(samples()[size_t(i)]); });
}

// A small generator with the same numbers everywhere. Throw it once in a statement: compilers
// evaluate the arguments of a call in different orders.
class Dice {
 public:
  explicit Dice(uint64_t seed) : state_(seed * 0x9e3779b97f4a7c15 + 1) {}
  size_t below(size_t n) {
    state_ ^= state_ << 13;
    state_ ^= state_ >> 7;
    state_ ^= state_ << 17;
    return n == 0 ? 0 : size_t((state_ >> 11) % n);
  }
  template <class T, size_t N>
  const T& oneOf(const T (&choices)[N]) {
    return choices[below(N)];
  }

 private:
  uint64_t state_;
};

void damageOnce(std::string& bytes, bool text, Dice& dice) {
  const size_t at = dice.below(bytes.size());
  const size_t length = 1 + dice.below(std::min<size_t>(16, bytes.size() - at));
  switch (dice.below(text ? 9 : 8)) {
    case 0:
      bytes.resize(at);
      break;
    case 1:
      bytes[at] = char(bytes[at] ^ 1 << dice.below(8));
      break;
    case 2:
      bytes[at] = char(dice.below(256));
      break;
    case 3:
      std::swap(bytes[at], bytes[dice.below(bytes.size())]);
      break;
    case 4:
      bytes.erase(at, length);
      break;
    case 5:
      bytes.insert(dice.below(bytes.size()), bytes.substr(at, length));
      break;
    default:
      if (text) {  // another number in place of one
        static constexpr const char* numbers[] = {
            "-1",      "0",          "1",           "3",
            "1000000", "2147483647", "-2147483648", "99999999999999999999",
            "nan",     "1e38",       "-1e-38",      ""};
        const size_t start = bytes.find_first_of("0123456789", at);
        if (start == std::string::npos) break;
        const size_t end = bytes.find_first_not_of("0123456789.", start);
        bytes.replace(start, std::min(end, bytes.size()) - start, dice.oneOf(numbers));
      } else if (bytes.size() >= 4) {
        static constexpr uint32_t numbers[] = {0,          1,          0xffffffff, 0x7fffffff,
                                               0x80000000, 0x10000000, 0x40000000, 1000000,
                                               0x7fc00000, 0x7f800000, 2,          100};
        const uint32_t number = dice.oneOf(numbers);
        std::memcpy(&bytes[dice.below(bytes.size() - 3)], &number, 4);
      }
  }
}

class DamagedData : public testing::TestWithParam<int> {
 protected:
  static constexpr int slices = 8;  // so that several processes can share the work
};

TEST_P(DamagedData, EndsNormallyOrOnTheFatalPath) {
  std::vector<const Sample*> mine;
  for (size_t i = size_t(GetParam()); i < samples().size(); i += slices)
    mine.push_back(&samples()[i]);
  const char* wanted = std::getenv("IDREL_DAMAGES");
  const int damages = wanted ? std::atoi(wanted) : 25;

  const Sample* current = nullptr;
  std::string forms[2];
  const auto work = [&](int i) {
    const Sample& sample = *mine[size_t(i / (2 * damages))];
    if (current != &sample) {
      current = &sample;
      for (std::string& form : forms) form.clear();
      survives([&] {
        const krt_TmplPtr<kbs_Object> object = make(sample);
        forms[0] = written(*object, ksm_TEXT);
        forms[1] = written(*object, ksm_BINARY);
      });
    }
    const bool text = i % 2 == 0;
    std::string bytes = forms[text ? 0 : 1];
    Dice dice(sample.classId->id * 1000003ull + uint64_t(i % (2 * damages)));
    for (size_t n = 1 + dice.below(3); n > 0 && !bytes.empty(); --n) damageOnce(bytes, text, dice);
    shared().size = uint32_t(std::min(bytes.size(), sizeof shared().bytes));
    std::memcpy(shared().bytes, bytes.data(), shared().size);
    survives([&] {
      const krt_TmplPtr<kbs_Object> object = readBytes(bytes, text ? ksm_TEXT : ksm_BINARY);
      if (!object) return;
      written(*object->clone(), ksm_BINARY);
      useObject(*object);
    });
  };
  inChildren(int(mine.size()) * 2 * damages, work, [&](int i) {
    return nameOf(*mine[size_t(i / (2 * damages))]) + (i % 2 == 0 ? ", text" : ", binary") +
           ", damage " + std::to_string(i % (2 * damages));
  });
}

INSTANTIATE_TEST_SUITE_P(EveryClass, DamagedData, testing::Range(0, 8));

}  // namespace

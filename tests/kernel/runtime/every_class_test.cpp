// Every class of the library: what it writes it reads back, and damaged data never does more than
// end on the fatal path.
//
// A class takes part by itself as soon as it can be created, with its default object. When that
// object leaves parts of the stream form out, or cannot be written at all, give the class a richer
// one: its text form in a file tests/samples/FOLDER.txt. A file holds any number of objects with a
// line "===" between them; "#" comments are allowed wherever the text form allows them. A class
// with a sample is tested on its samples only.
//
// IDREL_DAMAGES=5000 makes the long run: that many damages for each object and form instead of a
// few. The bytes that brought a failure are kept in a file, which the message names.
#include <gtest/gtest.h>
#include <malloc.h>
#include <pthread.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <vector>

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "kernel/runtime/module_registry.h"
#include "support/test_files.h"

namespace {

// Classes that cannot be read back by their nature, and why.
const std::vector<std::pair<std::string, const char*>> exempt = {
    {"kim_PyramidalImage", "has no stream form"},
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

krt_TmplPtr<kbs_Object> make(const Sample& sample) {
  return sample.text.empty() ? krt_adopt(sample.classId->createObject())
                             : readBytes(sample.text, ksm_TEXT);
}

// What a child process and the test share.
struct Shared {
  int item;       // in work
  int fatalEnds;  // that the child met and went on from
  uint32_t size;  // of the damaged bytes in work
  char message[4096];
  char bytes[1 << 20];

  void fail(const std::string& text) {
    const size_t used = std::strlen(message);
    std::snprintf(message + used, sizeof message - used, "%s\n", text.c_str());
  }
};

Shared& shared() {
  static void* const memory =
      ::mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  return *static_cast<Shared*>(memory);
}

// Runs the work on a thread of its own, as applications do that want to outlive a failure. False
// when it ended on the fatal path.
bool survives(const std::function<void()>& work) {
  idrel_error_status = 0;
  throw_handling_thread_and_syncronized = 1;
  const auto run = [](void* argument) -> void* {
    (*static_cast<const std::function<void()>*>(argument))();
    return nullptr;
  };
  pthread_t thread;
  if (::pthread_create(&thread, nullptr, run, const_cast<std::function<void()>*>(&work)) != 0)
    std::abort();
  ::pthread_join(thread, nullptr);
  shared().fatalEnds += idrel_error_status;
  return idrel_error_status == 0;
}

void limitMemory() {
  ::mallopt(M_ARENA_MAX, 1);
  uint64_t pages = 0;
  std::ifstream("/proc/self/statm") >> pages;
  const rlim_t most = rlim_t(pages * uint64_t(::sysconf(_SC_PAGESIZE)) + (1u << 30));
  const rlimit limit = {most, most};
  ::setrlimit(RLIMIT_AS, &limit);
}

// Does work(0) to work(count - 1) in a child process, and in a new one after each that dies.
void inChildren(int count, const std::function<void(int)>& work,
                const std::function<std::string(int)>& describe) {
  constexpr const char* fatalLine = "Idrel Face lib fatal error, exiting...\n";
  constexpr int mostPerChild = 5000;  // a thread that ends on the fatal path frees nothing
  const std::string log = testing::TempDir() + "every_class_" + std::to_string(::getpid());
  int failures = 0;
  for (int next = 0; next < count && failures < 20;) {
    const int end = std::min(count, next + mostPerChild);
    shared().item = next;
    shared().fatalEnds = 0;
    shared().size = 0;
    shared().message[0] = 0;
    const pid_t child = ::fork();
    if (child == 0) {
      if (!std::freopen(log.c_str(), "w", stderr)) std::abort();
      ::unsetenv("KPL_PATH");
      limitMemory();
      for (int i = next; i < end; ++i) {
        shared().item = i;
        ::alarm(20);
        work(i);
      }
      ::_exit(0);
    }
    int status = 0;
    ::waitpid(child, &status, 0);
    std::string errors = readFile(log);
    int lines = 0;
    for (size_t at; (at = errors.find(fatalLine)) != std::string::npos; ++lines)
      errors.erase(at, std::strlen(fatalLine));
    std::string failure = shared().message;
    next = end;
    if (status != 0) {
      next = shared().item + 1;
      failure += describe(shared().item) +
                 (WIFSIGNALED(status) ? ": signal " + std::to_string(WTERMSIG(status))
                                      : ": exit status " + std::to_string(WEXITSTATUS(status)));
      if (shared().size > 0) {
        const std::string kept = testing::TempDir() + "damaged_" + std::to_string(shared().item);
        writeFile(kept, std::string(shared().bytes, shared().size));
        failure += ", read from " + kept;
      }
    } else if (lines != shared().fatalEnds) {
      failure += "not one line for each fatal end";
    }
    if (failure.empty() && errors.empty()) continue;
    ++failures;
    ADD_FAILURE() << failure << "\n" << errors.substr(0, 5000);
  }
  std::filesystem::remove(log);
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

// A small generator with the same numbers everywhere.
class Dice {
 public:
  explicit Dice(uint64_t seed) : state_(seed * 0x9e3779b97f4a7c15 + 1) {}
  size_t below(size_t n) {
    state_ ^= state_ << 13;
    state_ ^= state_ >> 7;
    state_ ^= state_ << 17;
    return n == 0 ? 0 : size_t(state_ >> 11) % n;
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
        std::memcpy(&bytes[dice.below(bytes.size() - 3)], &dice.oneOf(numbers), 4);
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
      if (object) written(*object->clone(), ksm_BINARY);
    });
  };
  inChildren(int(mine.size()) * 2 * damages, work, [&](int i) {
    return nameOf(*mine[size_t(i / (2 * damages))]) + (i % 2 == 0 ? ", text" : ", binary") +
           ", damage " + std::to_string(i % (2 * damages));
  });
}

INSTANTIATE_TEST_SUITE_P(EveryClass, DamagedData, testing::Range(0, 8));

}  // namespace

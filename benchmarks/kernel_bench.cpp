// Reading model files, each beside what the machine can do with the same bytes.
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>
#include <vector>

#include "kernel/basic/dot_product.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_arr.h"
#include "kernel/basic/random.h"
#include "kernel/basic/string.h"

namespace {

// Writes models of random floats to temporary files and times how they are read back: as text by
// strtod and by the library, as binary by plain reads and by the library. The files are made on
// first use, outside the timed loops, and removed when the program ends normally. Two further
// benchmarks need no files and compare 64 dot products taken singly with the same ones taken in
// one call.
kbs_FloatArr randomFloats(int32_t size) {
  kbs_FloatArr values(size);
  double state = 0.5;
  for (float& value : values) value = float((state = kbs_nextRandomUnit(state)) - 0.5);
  return values;
}

// A file that exists while the benchmarks run.
class ModelFile {
 public:
  // The process id in the name keeps two runs at the same time from writing to each other's files.
  ModelFile(const char* name, const kbs_Object& object, int32_t mode)
      : path_(std::string("/tmp/idrel_") + name + std::to_string(::getpid())) {
    object.writeToFile(path_.c_str(), mode);
    std::ifstream file(path_, std::ios::ate);
    // The file was opened at its end, so the position is its size.
    size_ = file.tellg();
  }
  ~ModelFile() { std::remove(path_.c_str()); }
  const char* path() const { return path_.c_str(); }
  int64_t size() const { return size_; }

  void readWhole(std::vector<char>& bytes) const {
    // The extra byte is zero from the resize and is never read into, so the text ends as a C
    // string for strchr and strtod.
    bytes.resize(size_t(size_) + 1);
    const int fd = ::open(path(), O_RDONLY);
    for (int64_t done = 0; done < size_;) {
      const ssize_t got = ::read(fd, bytes.data() + done, size_t(size_ - done));
      // A read may return fewer bytes than asked for, hence the loop. An error, an early end or a
      // file that did not open stops the program rather than timing a partial read.
      if (got <= 0) std::abort();
      done += got;
    }
    ::close(fd);
  }

 private:
  std::string path_;
  int64_t size_ = 0;
};

const ModelFile& textFile() {
  static const ModelFile file("text", randomFloats(1000000), 2);
  return file;
}

// 50 MB in vectors of this many floats.
const ModelFile& binaryFile(int32_t length) {
  static const auto make = [](int32_t n) {
    kbs_ObjectArr model;
    // Whole vectors only: 1,000,000 floats each give 12 vectors, 1,000 give 12,500 and 64 give
    // 195,312. Smaller vectors mean more objects for about the same bytes.
    model.setSize(50000000 / (4 * n));
    for (kbs_ObjectRef& element : model) element.setClone(randomFloats(n));
    return model;
  };
  // The first call makes all three files, whichever length it asks for.
  static const ModelFile large("large", make(1000000), 3);
  static const ModelFile small("small", make(1000), 3);
  static const ModelFile tiny("tiny", make(64), 3);
  return length == 1000000 ? large : length == 1000 ? small : tiny;
}

void textStrtod(benchmark::State& state) {
  std::vector<char> text;
  for (auto _ : state) {
    textFile().readWhole(text);
    std::vector<float> values;
    const char* at = std::strchr(text.data(), '(') + 1;
    for (char* end; *at != ')'; at = end + 1) {
      values.push_back(float(std::strtod(at, &end)));
      // Numbers are parted by one character, which the loop steps over. A space after a number
      // marks the last one: in "(1,2 )" the loop ends after 2.
      if (*end == ' ') break;
    }
    benchmark::DoNotOptimize(values.data());
  }
  state.SetBytesProcessed(state.iterations() * textFile().size());
}

void textModel(benchmark::State& state) {
  for (auto _ : state) {
    kbs_FloatArr values;
    values.readFromFile(textFile().path());
    benchmark::DoNotOptimize(values.data());
  }
  state.SetBytesProcessed(state.iterations() * textFile().size());
}

void binaryPlainRead(benchmark::State& state) {
  const ModelFile& file = binaryFile(1000000);
  for (auto _ : state) {
    // Made anew each time, so that allocating the memory counts here as it does when the model is
    // read.
    std::vector<char> bytes;
    file.readWhole(bytes);
    benchmark::DoNotOptimize(bytes.data());
  }
  state.SetBytesProcessed(state.iterations() * file.size());
}

void binaryModel(benchmark::State& state) {
  const ModelFile& file = binaryFile(int32_t(state.range(0)));
  for (auto _ : state) {
    kbs_ObjectRef model;
    model.readFromFile(file.path());
    benchmark::DoNotOptimize(model.object.get());
  }
  state.SetBytesProcessed(state.iterations() * file.size());
}

void dotOneByOne(benchmark::State& state) {
  const kbs_FloatArr rows = randomFloats(64 * 512);
  float sums[64];
  for (auto _ : state) {
    for (int r = 0; r < 64; ++r) sums[r] = kbs_dotProductFloat(&rows[512 * r], &rows[0], 512);
    benchmark::DoNotOptimize(sums);
  }
  state.SetItemsProcessed(state.iterations() * rows.size());
}

void dotRows(benchmark::State& state) {
  const kbs_FloatArr values = randomFloats(64 * 512);
  const float* rows[64];
  float sums[64];
  // Row 0 is also the vector that all rows are multiplied with, as in dotOneByOne, so both do the
  // same 32,768 products.
  for (int r = 0; r < 64; ++r) rows[r] = &values[512 * r];
  for (auto _ : state) {
    kbs_dotProductRows(rows, 64, rows[0], 512, sums);
    benchmark::DoNotOptimize(sums);
  }
  state.SetItemsProcessed(state.iterations() * values.size());
}

BENCHMARK(textStrtod)->Unit(benchmark::kMillisecond);
BENCHMARK(textModel)->Unit(benchmark::kMillisecond);
BENCHMARK(binaryPlainRead)->Unit(benchmark::kMillisecond);
BENCHMARK(binaryModel)->Arg(1000000)->Arg(1000)->Arg(64)->Unit(benchmark::kMillisecond);
BENCHMARK(dotOneByOne);
BENCHMARK(dotRows);

}  // namespace

// Pictures and records on their way between the application and the library, beside a copy of the
// same bytes: a colour picture put in and taken out, a record written to a blob and read from it.
#include <benchmark/benchmark.h>
#include <idrel/face.h>

#include <cstring>
#include <vector>

#include "vector_level.h"

namespace {

constexpr unsigned width = 1920;
constexpr unsigned height = 1080;

using Bytes = std::vector<unsigned char>;

// Smooth with some texture, as faces and rooms are.
Bytes picture() {
  Bytes pixels(3 * width * height);
  for (unsigned i = 0; i < pixels.size(); ++i) {
    const unsigned x = i / 3 % width, y = i / 3 / width;
    pixels[i] = static_cast<unsigned char>((x + y) / 16 + (x * 7 ^ y * 3) % 5 + i % 3 * 20);
  }
  return pixels;
}

void count(benchmark::State& state, size_t bytes) {
  state.SetBytesProcessed(int64_t(state.iterations()) * int64_t(bytes));
}

void copyPicture(benchmark::State& state) {
  const Bytes pixels = picture();
  Bytes copy(pixels.size());
  for (auto _ : state) {
    std::memcpy(copy.data(), pixels.data(), pixels.size());
    benchmark::ClobberMemory();
  }
  count(state, pixels.size());
}
BENCHMARK(copyPicture);

void putImage(benchmark::State& state) {
  const AtVectorLevel level(state, state.range(0));
  const Bytes pixels = picture();
  qmx_DCR record;
  const auto run = [&] { record.putImage(pixels.data(), width, height, qmx_RGB_BYTE_IMAGE); };
  run();  // touches the memory
  for (auto _ : state) run();
  count(state, pixels.size());
}
BENCHMARK(putImage)->ArgName("level")->ArgsProduct({vectorLevels});

void getImage(benchmark::State& state) {
  const AtVectorLevel level(state, state.range(0));
  Bytes pixels = picture();
  qmx_DCR record;
  record.putImage(pixels.data(), width, height, qmx_RGB_BYTE_IMAGE);
  for (auto _ : state)
    record.getImage(qmx_RGB_BYTE_IMAGE, nullptr, nullptr, pixels.data(), int(pixels.size()));
  count(state, pixels.size());
}
BENCHMARK(getImage)->ArgName("level")->ArgsProduct({vectorLevels});

// The rates of records count the pixels' bytes in memory: grey and colours, three a pixel.
void writeRecord(benchmark::State& state) {
  const Bytes pixels = picture();
  qmx_DCR record;
  record.putImage(pixels.data(), width, height, qmx_RGB_BYTE_IMAGE);
  Bytes blob(2 * pixels.size());
  for (auto _ : state) benchmark::DoNotOptimize(record.write(blob.data(), unsigned(blob.size())));
  count(state, pixels.size());
}
BENCHMARK(writeRecord);

void readRecord(benchmark::State& state) {
  const Bytes pixels = picture();
  qmx_DCR record;
  record.putImage(pixels.data(), width, height, qmx_RGB_BYTE_IMAGE);
  Bytes blob(2 * pixels.size());
  blob.resize(size_t(record.write(blob.data(), unsigned(blob.size()))));
  for (auto _ : state) record.read(blob.data(), unsigned(blob.size()));
  count(state, pixels.size());
}
BENCHMARK(readRecord);

}  // namespace

// A record with a picture, written to a block of memory and read back, beside a copy of its pixels.
#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "image/byte_image.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "pipeline/common_dcr.h"

namespace {

// Times writing a record with one picture to memory and reading it back, beside a memcpy of the
// same pixels. All three count only the pixels' bytes, so the rates compare directly although the
// record's stream may hold more.
constexpr int32_t width = 1920;
constexpr int32_t height = 1080;

// Smooth with some texture, as faces and rooms are.
krt_TmplPtr<kim_ByteImage> picture() {
  const auto image = krt_new<kim_ByteImage>(width, height);
  // The slope reaches 2998 / 16 = 187 and the texture adds at most 4, so the sum fits a byte.
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x)
      (*image)(x, y) = uint8_t((x + y) / 16 + (x * 7 ^ y * 3) % 5);
  return image;
}

void countPixels(benchmark::State& state) {
  state.SetBytesProcessed(state.iterations() * int64_t(width) * height);
}

void copyPixels(benchmark::State& state) {
  const auto image = picture();
  std::vector<uint8_t> copy(size_t(image->size()));
  for (auto _ : state) {
    std::memcpy(copy.data(), image->data(), copy.size());
    benchmark::DoNotOptimize(copy.data());
  }
  countPixels(state);
}
BENCHMARK(copyPixels);

void writeRecord(benchmark::State& state) {
  kpi_CommonDCR record;
  record.setImage(picture());
  for (auto _ : state) {
    // A new stream for each iteration, so that each starts empty and its growth is timed too.
    ksm_MemOutStream out(ksm_BINARY);
    record.write(out);
    benchmark::DoNotOptimize(out.data());
  }
  countPixels(state);
}
BENCHMARK(writeRecord);

void readRecord(benchmark::State& state) {
  kpi_CommonDCR record;
  record.setImage(picture());
  ksm_MemOutStream out(ksm_BINARY);
  record.write(out);
  for (auto _ : state) {
    // Starts again at the first byte each time. It reads the memory of `out`, which has to outlive
    // it.
    ksm_MemInStream in(out.data(), uint64_t(out.size()), ksm_BINARY);
    record.read(in);
  }
  countPixels(state);
}
BENCHMARK(readRecord);

}  // namespace

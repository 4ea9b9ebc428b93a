// The picture coder of pre-templates on a photograph, beside a copy of its pixels. Run it from the
// project's root.
#include <benchmark/benchmark.h>

#include "featurevector/pretemplate/jpv_coder.h"

namespace {

enum class Work { COPY, ENCODE, DECODE };

void picture(benchmark::State& state, Work work) {
  kim_ByteImage image;
  image.readFromFile("examples/pictures/astronaut.pgm");
  const qpt_Jpv coder;
  kbs_ByteArr coded;
  coder.encodeImage(image, coded);
  kim_ByteImage out;
  for (auto _ : state) {
    if (work == Work::COPY) out = image;
    if (work == Work::ENCODE) coder.encodeImage(image, coded);
    if (work == Work::DECODE) coder.decodeImage(coded, out);
    benchmark::ClobberMemory();
  }
  state.SetBytesProcessed(state.iterations() * image.size());
}
BENCHMARK_CAPTURE(picture, copy, Work::COPY);
BENCHMARK_CAPTURE(picture, encode, Work::ENCODE);
BENCHMARK_CAPTURE(picture, decode, Work::DECODE);

}  // namespace

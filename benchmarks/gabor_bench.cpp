// Gabor jets at the landmarks of a face, beside one transform of the same picture; responses of
// single kernels beside the plain loop and a copy of the pixels under them.
#include <benchmark/benchmark.h>

#include <cstring>
#include <random>

#include "gabor/dense_jet_image.h"
#include "gabor/dense_jet_transform.h"
#include "gabor/fft2d.h"
#include "gabor/on_demand_jet_image.h"
#include "gabor/pyramid_jet_image.h"
#include "gabor/pyramid_jet_transform.h"
#include "geometry/cluster2d.h"
#include "image/byte_image.h"
#include "kernel/basic/dot_product.h"
#include "support/pictures.h"

// 40 kernels, as the classifiers use them.
static kgc_GaborParam bank() {
  kgc_GaborParam bank;
  bank.init(5, 8, 1.4, 0.8333, 4.63, 6);
  return bank;
}

// Coordinates run from 0 to 511.9 in steps of a tenth, so they stay inside the 512 x 512 pictures
// and mostly fall between pixels. The braces fix the order of the two draws, which keeps the
// points the same with every compiler.
static kge_Cluster2D landmarks() {
  std::mt19937 random(2);
  kge_Cluster2D points;
  for (int i = 0; i < 68; ++i)
    points.append({float(random() % 5120) * 0.1f, float(random() % 5120) * 0.1f});
  return points;
}

// Uses the same size of picture as the jet cases below, so that the times can be set side by side.
static void oneForwardTransform(benchmark::State& state) {
  const kim_ByteImage image = noisePicture(512, 512);
  kim_ComplexImage spectrum;
  kgc_Fft2D fft;
  for (auto _ : state) fft.forward(image, spectrum);
}
BENCHMARK(oneForwardTransform)->Unit(benchmark::kMicrosecond);

static void jetsAt68Points(benchmark::State& state) {
  const kge_Cluster2D points = landmarks();
  kgc_APhSpcCueImg jetImage;
  // Setting the picture is outside the timing here; only taking the jets is measured.
  // pictureAndJetsAt68Points measures both.
  jetImage.setImage(noisePicture(512, 512), bank());
  kgc_APhHomCueArr jets;
  for (auto _ : state) jetImage.cues(points, jets);
  state.SetItemsProcessed(state.iterations() * points.size());
}
BENCHMARK(jetsAt68Points)->Unit(benchmark::kMicrosecond);

static void pictureAndJetsAt68Points(benchmark::State& state) {
  const kim_ByteImage image = noisePicture(512, 512);
  const kge_Cluster2D points = landmarks();
  const kgc_GaborParam kernels = bank();
  kgc_APhSpcCueImg jetImage;
  kgc_APhHomCueArr jets;
  for (auto _ : state) {
    // The same object takes the picture again each time, so what it keeps from the last iteration
    // can be used again. firstPicture shows the cost without that.
    jetImage.setImage(image, kernels);
    jetImage.cues(points, jets);
  }
  state.SetItemsProcessed(state.iterations() * points.size());
}
BENCHMARK(pictureAndJetsAt68Points)->Unit(benchmark::kMicrosecond);

static void firstPicture(benchmark::State& state) {  // with all kernels to make
  const kim_ByteImage image = noisePicture(512, 512);
  for (auto _ : state) {
    // Declared inside the loop on purpose: a new object has nothing left from the iteration
    // before. Its construction and destruction are timed as well.
    kgc_APhSpcCueImg jetImage;
    jetImage.setImage(image, bank());
  }
}
BENCHMARK(firstPicture)->Unit(benchmark::kMicrosecond);

// The pixels under a kernel, and the kernel.
constexpr int32_t kernelPixels = 31 * 31;
// 961 pixels from 0 to 255 and as many kernel values over the full range of 16 bits. The fixed
// seed gives the plain and the library sum the same numbers.
struct Rows {
  Rows() {
    std::mt19937 random(3);
    for (int32_t i = 0; i < kernelPixels; ++i) {
      pixels[i] = int16_t(random() % 256);
      kernel[i] = int16_t(random());
    }
  }
  int16_t pixels[kernelPixels];
  int16_t kernel[kernelPixels];
};

static void copyOfKernelPixels(benchmark::State& state) {
  Rows rows;
  for (auto _ : state) {
    // Lets the address of the rows escape. Only then does ClobberMemory() below count as a
    // possible reader of them, which forces the copy to be carried out each time.
    benchmark::DoNotOptimize(&rows);
    std::memcpy(rows.kernel, rows.pixels, sizeof rows.kernel);
    benchmark::ClobberMemory();
  }
  state.SetItemsProcessed(state.iterations() * kernelPixels);
}
BENCHMARK(copyOfKernelPixels);

static void plainKernelSum(benchmark::State& state) {
  const Rows rows;
  for (auto _ : state) {
    // Unsigned because the sum may wrap: one product is at most 255 x 32768 = 8,355,840 in size
    // and fits, but 961 of them can reach about 8,030,000,000, and signed overflow would be
    // undefined.
    uint32_t sum = 0;
    for (int32_t i = 0; i < kernelPixels; ++i) {
      sum += uint32_t(int32_t(rows.pixels[i]) * rows.kernel[i]);
      // Inside the inner loop, so that the compiler must finish each addition and can't turn the
      // loop into vector code. That keeps it a plain loop to compare with.
      benchmark::DoNotOptimize(sum);
    }
  }
  state.SetItemsProcessed(state.iterations() * kernelPixels);
}
BENCHMARK(plainKernelSum);

static void kernelSum(benchmark::State& state) {
  const Rows rows;
  for (auto _ : state)
    benchmark::DoNotOptimize(kbs_dotProductShort(rows.pixels, rows.kernel, kernelPixels));
  state.SetItemsProcessed(state.iterations() * kernelPixels);
}
BENCHMARK(kernelSum);

static void phaseSimilarity(benchmark::State& state) {
  kgc_APhSpcCueImg jetImage;
  jetImage.setImage(noisePicture(512, 512), bank());
  const kgc_APhCue a = jetImage.cueAt(100, 100);
  // One pixel to the right of the first point, so the two jets are close but not taken from the
  // same place.
  const kgc_APhCue b = jetImage.cueAt(101, 100);
  kts_Float2DVec disp;
  for (auto _ : state) benchmark::DoNotOptimize(a.dispSimilarity(b, disp));
}
BENCHMARK(phaseSimilarity);

// Image must be the type that Trafo writes its jets to. The bank is set once, before the timing,
// and the rate counts the 65,536 pixels of the source, whatever the number of jets.
template <class Trafo, class Image>
static void wholePicture(benchmark::State& state) {
  const kim_ByteImage image = noisePicture(256, 256);
  Trafo trafo;
  trafo.setBank(bank());
  Image jets;
  for (auto _ : state) trafo.transform(image, jets);
  state.SetItemsProcessed(state.iterations() * image.size());
}
BENCHMARK(wholePicture<kgc_APhHomTrf, kgc_APhHomCueImg>)->Unit(benchmark::kMillisecond);
BENCHMARK(wholePicture<kgc_APhPyrTrf, kgc_APhPyrCueImg>)->Unit(benchmark::kMillisecond);

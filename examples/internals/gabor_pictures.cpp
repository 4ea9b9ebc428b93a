// Shows what Gabor jets are made of: gabor_pictures PICTURE writes kernels.pgm, the kernels, and
// jets.pgm, how strongly each of them answers at every point of the picture. Fine kernels stand in
// the upper rows, each column has one direction.
#include <algorithm>
#include <cstdio>
#include <numbers>

#include "gabor/on_demand_jet_image.h"
#include "image/byte_image.h"
#include "kernel/basic/string.h"
#include "kernel/runtime/stream_mode.h"

int main(int argc, char** argv) {
  if (argc != 2) {
    std::fputs("usage: gabor_pictures PICTURE\n", stderr);
    return 2;
  }
  kim_ByteImage picture;
  picture.readFromFile(argv[1]);
  const int32_t width = picture.width();
  const int32_t height = picture.height();

  kgc_GaborParam bank;
  bank.init(5, 8, std::numbers::pi / 2, std::numbers::sqrt2 / 2, 2 * std::numbers::pi, 3);

  // The cosine parts, in the size of the picture's pixels: grey is 0, the middle white.
  constexpr int32_t cell = 64;
  kim_ByteImage kernels(bank.directions * cell, bank.levels * cell);
  kernels.fill(127);
  for (int32_t i = 0; i < bank.kernelCount(); ++i) {
    kgc_SpcKernel kernel;
    kernel.init(bank.kArr[i], bank.sigmaArr[i], bank.precisionArr[i], cell, 0);
    const int32_t half = kernel.reKernel.width() / 2;
    const float white = kernel.reKernel(half, half);
    kim_ByteImage grey;
    grey.assignRange(kernel.reKernel, -white, white);
    kernels.copy(i % bank.directions * cell + cell / 2 - half,
                 i / bank.directions * cell + cell / 2 - half, grey);
  }
  kernels.writeToFile("kernels.pgm", ksm_PGM);

  kgc_APhSpcCueImg jetImage;
  jetImage.setImage(picture, bank);
  kim_ByteImage jets(bank.directions * width, bank.levels * height);
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x) {
      const kgc_APhCue& jet = jetImage.cueRange(float(x), float(y), 0, bank.kernelCount());
      for (int32_t i = 0; i < jet.size(); ++i)
        jets(i % bank.directions * width + x, i / bank.directions * height + y) =
            uint8_t(std::min(4 * jet.coeffArr[i].abs, 255.0f));
    }
  jets.writeToFile("jets.pgm", ksm_PGM);
}

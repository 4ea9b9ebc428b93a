// Takes a colour picture from memory, and keeps the result as a block of bytes.
#include <idrel/face.h>

#include <cstdio>
#include <vector>

using Bytes = std::vector<unsigned char>;

// Stands in for a camera: red, green and blue of each pixel.
Bytes takePicture(int& width, int& height) {
  qmx_DCR file;
  file.readImage("portrait.pgm");
  Bytes pixels(file.imageSize(qmx_RGB_BYTE_IMAGE, &width, &height));
  file.getImage(qmx_RGB_BYTE_IMAGE, nullptr, nullptr, pixels.data(), pixels.size());
  return pixels;
}

int main() {
  qmx_GeneralModule module;
  module.read("crop_face.txt");

  int width, height;
  const Bytes pixels = takePicture(width, height);
  qmx_DCR record;
  record.putImage(pixels.data(), width, height, qmx_RGB_BYTE_IMAGE);
  record.imageID(7);  // modules want to know which picture it is
  record.setFaceCoordinates(52, 68, 72, 68, 62, 92);
  record >> module;
  const qmx_DCR result = module.out();

  // record.write("face.record") puts the same bytes into a file.
  Bytes block(4 * result.imageWidth() * result.imageHeight() + 10000);  // more than enough
  block.resize(result.write(block.data(), block.size()));

  qmx_DCR kept;
  kept.read(block.data(), block.size());
  std::printf("Kept picture %d, %d x %d pixels, in %zu bytes.\n", kept.imageID(), kept.imageWidth(),
              kept.imageHeight(), block.size());
  return kept.imageID() == 7 && kept.imageWidth() == 64 ? 0 : 1;
}

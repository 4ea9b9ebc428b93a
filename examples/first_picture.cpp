// Runs a picture through a model file and shows the result.
#include <idrel/face.h>

#include <cstdio>
#include <vector>

// Marks the face by hand instead of running a finder, then prints the module's box and picture as
// text.
int main() {
  qmx_DCR record;
  record.readGrayByteImage("portrait.pgm");
  record.setFaceCoordinates(52, 68, 72, 68, 62, 92);  // left eye, right eye, mouth

  qmx_GeneralModule module;
  module.read("crop_face.txt");

  record >> module;
  const qmx_DCR result = module.out();
  // Must come first: the getters below are fatal when their value is missing.
  if (!result.approved()) {
    std::puts("no face");
    return 1;
  }

  float left, top, right, bottom;
  result.getBoundingBox(left, top, right, bottom);
  std::printf("face from (%g, %g) to (%g, %g)\n", left, top, right, bottom);

  int width, height;
  std::vector<unsigned char> pixels(result.imageSize(qmx_GRAY_BYTE_IMAGE, &width, &height));
  result.getGrayByteImage(pixels.data(), pixels.size());
  // Characters are taller than wide, so half the rows will do.
  for (int y = 0; y < height; y += 2) {
    // Maps 0..255 to 0..9: 128 gives 1280 / 256 = 5, a '+', and 255 gives 9.
    for (int x = 0; x < width; ++x) std::putchar(" .:-=+*%#@"[pixels[y * width + x] * 10 / 256]);
    std::putchar('\n');
  }
}

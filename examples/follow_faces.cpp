// Follows faces through frames that come from memory. Each face keeps its track id.
#include <idrel/face.h>

#include <cstdio>
#include <vector>

using Pixels = std::vector<unsigned char>;

// Stands in for a camera that pans: the photograph moves two pixels to the right in each frame.
Pixels takeFrame(int number, int& width, int& height) {
  qmx_DCR file;
  file.readGrayByteImage("examples/pictures/group.pgm");
  const int size = file.imageSize(qmx_GRAY_BYTE_IMAGE, &width, &height);
  Pixels pixels(size + 2 * number);
  file.getGrayByteImage(&pixels[2 * number], size);
  return pixels;
}

int main() {
  qmx_GeneralModule tracker;
  tracker.read("models/follow_faces.txt");

  int sightings = 0;
  for (int number = 0; number < 10; ++number) {
    int width, height;
    const Pixels pixels = takeFrame(number, width, height);
    qmx_DCR frame;
    frame.putGrayByteImage(pixels.data(), width, height);
    frame.setAcquisitionTime(number / 25.0);
    frame >> tracker;

    std::printf("frame %d:", number);
    for (qmx_DCR face = tracker.out(); face.approved(); face = tracker.out(), ++sightings) {
      float left, top, right, bottom;
      face.getBoundingBox(left, top, right, bottom);
      std::printf("  face %d at (%3.0f, %3.0f)", face.trackID(), left, top);
    }
    std::puts("");
  }
  return sightings == 30 ? 0 : 1;
}

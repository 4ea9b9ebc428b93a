// Lists all faces of a picture, the surest first, with their eyes.
#include <idrel/face.h>

#include <cstdio>

int main() {
  qmx_GeneralModule finder, eyeFinder;
  finder.read("models/find_faces.txt");
  eyeFinder.read("models/find_eyes.txt");

  qmx_DCR picture;
  picture.readGrayByteImage("examples/pictures/group.pgm");
  picture >> finder;

  int faces = 0;
  for (qmx_DCR face = finder.out(); face.approved(); face = finder.out(), ++faces) {
    float left, top, right, bottom;
    face.getBoundingBox(left, top, right, bottom);
    std::printf("face from (%.0f, %.0f) to (%.0f, %.0f), confidence %.2f\n", left, top, right,
                bottom, face.confidence());

    face >> eyeFinder;
    const qmx_DCR withEyes = eyeFinder.out();
    for (int eye = 0; eye < 2; ++eye) {  // the landmarks with the ids 0 and 1
      float x, y, z;
      if (withEyes.getNodePosition(eye, &x, &y, &z)) std::printf("  eye at (%.1f, %.1f)\n", x, y);
    }
  }
  return faces == 3 ? 0 : 1;
}

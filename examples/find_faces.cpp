// Collects all faces of a picture, the surest first, with their eyes.
#include <idrel/face.h>

#include <cstdio>
#include <vector>

// Each `out` overwrites the record of the face before, so a face is kept as plain values.
struct Face {
  float left, top, right, bottom;
  float confidence;
  float eyeX[2], eyeY[2];
};

int main() {
  qmx_GeneralModule finder, eyeFinder;
  finder.read("models/find_faces.txt");
  eyeFinder.read("models/find_eyes.txt");

  qmx_DCR picture;
  picture.readGrayByteImage("examples/pictures/group.pgm");
  picture >> finder;

  std::vector<Face> faces;
  for (qmx_DCR found = finder.out(); found.approved(); found = finder.out()) {
    Face face = {};
    found.getBoundingBox(face.left, face.top, face.right, face.bottom);
    face.confidence = found.confidence();  // The eye finder will replace it with its own.

    found >> eyeFinder;
    const qmx_DCR withEyes = eyeFinder.out();
    for (int eye = 0; eye < 2; ++eye)  // the landmarks with the ids 0 and 1
      withEyes.getNodePosition(eye, &face.eyeX[eye], &face.eyeY[eye], nullptr);
    faces.push_back(face);
  }

  for (const Face& face : faces) {
    std::printf("face from (%.0f, %.0f) to (%.0f, %.0f), confidence %.2f\n", face.left, face.top,
                face.right, face.bottom, face.confidence);
    for (int eye = 0; eye < 2; ++eye)
      std::printf("  eye at (%.1f, %.1f)\n", face.eyeX[eye], face.eyeY[eye]);
  }
  return faces.size() == 3 && faces[0].right < faces[2].left ? 0 : 1;
}

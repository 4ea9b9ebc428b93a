// The shipped landmark model on real photographs.
#include <gtest/gtest.h>

#include "support/found_faces.h"

namespace {

TEST(FindEyes, GivesTheKnownLandmarksOfTheShippedPhotographs) {
  qmx_GeneralModule finder, landmarker;
  finder.read(modelPath("find_faces.txt").c_str());
  landmarker.read(modelPath("find_eyes.txt").c_str());
  std::string picture;
  for (const KnownFace& known : knownFaces) {
    SCOPED_TRACE(known.picture);
    if (std::exchange(picture, known.picture) != known.picture) {
      qmx_DCR record;
      record.readGrayByteImage(photographPath(picture).c_str());
      record >> finder;
    }
    const qmx_DCR face = (finder.out() >> landmarker).out();
    EXPECT_NEAR(face.confidence(), known.landmarkConfidence, 2e-4);
    for (const auto& [id, point] :
         {std::pair{0, known.leftEye}, {1, known.rightEye}, {9, known.nose}, {45, known.mouth}})
      EXPECT_TRUE(nodeLiesAt(face, id, point.x, point.y, 0.08f)) << id;
  }
}

}  // namespace

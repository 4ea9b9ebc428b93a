// The photographs and models that come with the library, as an application uses them.
#pragma once

#include <gtest/gtest.h>
#include <idrel/face.h>
#include <unistd.h>

#include <cstdio>
#include <string>

#include "support/test_files.h"

inline std::string modelPath(const std::string& name) { return testPath("../models/" + name); }
inline std::string photographPath(const std::string& name) {
  return testPath("../examples/pictures/" + name);
}

// What find_faces.txt and then find_eyes.txt must give, as separate programs computed it.
struct KnownFace {
  struct Point {
    float x, y;
  };
  const char* picture;
  Point corner;
  float side;
  float confidence;
  float landmarkConfidence;
  Point leftEye, rightEye, nose, mouth;  // nodes 0, 1, 9 and 45
};

// clang-format off
inline constexpr KnownFace knownFaces[] = {
    {"astronaut.pgm", {174.3f, 64.5f}, 100.2f, 0.7642f, 0.9796f,
     {201.7f, 100.7f}, {246.6f, 103.6f}, {222.5f, 128.0f}, {221.0f, 151.1f}},
    {"group.pgm", {73.5f, 87.2f}, 76.9f, 0.8754f, 0.9696f,
     {95.3f, 114.8f}, {125.3f, 114.9f}, {110.3f, 132.1f}, {110.2f, 147.6f}},
    {"group.pgm", {218.3f, 48.5f}, 92.1f, 0.8644f, 0.8492f,
     {249.0f, 80.2f}, {279.0f, 86.0f}, {260.6f, 100.4f}, {257.6f, 115.8f}},
    {"group.pgm", {364.3f, 77.9f}, 78.8f, 0.6359f, 0.9148f,
     {384.8f, 107.9f}, {417.5f, 105.1f}, {402.8f, 125.4f}, {404.2f, 142.2f}},
    {"group_changed.pgm", {159.3f, 41.8f}, 75.8f, 0.8737f, 0.7774f,
     {183.6f, 68.8f}, {209.1f, 71.4f}, {194.8f, 84.8f}, {193.5f, 97.9f}},
    {"group_changed.pgm", {37.0f, 84.2f}, 66.1f, 0.8413f, 0.8576f,
     {55.4f, 109.1f}, {81.3f, 107.2f}, {69.4f, 123.1f}, {70.4f, 136.4f}},
    {"group_changed.pgm", {281.8f, 54.3f}, 67.6f, 0.6012f, 0.7723f,
     {300.4f, 81.8f}, {328.3f, 77.0f}, {317.1f, 95.4f}, {319.6f, 109.8f}},
    {"officer.pgm", {133.0f, 90.8f}, 189.9f, 0.7671f, 0.0866f,
     {189.5f, 164.3f}, {259.6f, 160.3f}, {226.9f, 202.6f}, {229.0f, 238.8f}},
};
// clang-format on

// Reads a qmx_GeneralModule or a qmx_Relator from a text.
template <class Reader>
void readModelText(Reader& reader, const std::string& text) {
  const std::string path = testing::TempDir() + "model_" + std::to_string(::getpid()) + ".txt";
  writeFile(path, text);
  reader.read(path.c_str());
  std::remove(path.c_str());
}

// Puts the face's photograph and its landmarks into the record.
inline void putKnownFace(qmx_DCR& record, const KnownFace& face, int imageId = 1) {
  record.readGrayByteImage(photographPath(face.picture).c_str());
  record.imageID(imageId);
  record.setFaceCoordinates(face.leftEye.x, face.leftEye.y, face.rightEye.x, face.rightEye.y,
                            face.mouth.x, face.mouth.y);
}

// A colour picture to draw on and to save as a BMP file.
#pragma once

#include <idrel/face.h>

#include <string>
#include <vector>

struct Colour {
  unsigned char red, green, blue;
};

class Canvas {
 public:
  explicit Canvas(const qmx_DCR& picture);

  // Whatever lies outside the picture is cut off.
  void drawBox(float left, float top, float right, float bottom, Colour colour);
  void drawDot(float x, float y, Colour colour);

  bool save(const std::string& fileName) const;

 private:
  void fill(float left, float top, float right, float bottom, Colour colour);

  int width_ = 0;
  int height_ = 0;
  float pen_ = 0;  // half the width of a line
  std::vector<Colour> pixels_;
};

/*
 * Copies a picture's RGB pixels into memory, paints filled rectangles over them and writes the
 * result as an uncompressed 24-bit BMP. Boxes and dots both end in fill, which alone changes
 * pixels after construction and does the clipping. The pen width is fixed from the picture's size,
 * so marks stay visible on large pictures.
 */
#include "canvas.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <fstream>

Canvas::Canvas(const qmx_DCR& picture) {
  const int bytes = picture.imageSize(qmx_RGB_BYTE_IMAGE, &width_, &height_);
  // The bytes are copied straight into the array, so Colour must stay three bytes in the order
  // red, green, blue.
  pixels_.resize(bytes / sizeof(Colour));
  picture.getImage(qmx_RGB_BYTE_IMAGE, nullptr, nullptr, pixels_.data(), bytes);
  // Integer division: 640 pixels give 1, 4000 give 5.
  pen_ = float(1 + std::max(width_, height_) / 1000);
}

void Canvas::fill(float left, float top, float right, float bottom, Colour colour) {
  const auto within = [](float value, int size) {
    // Right and bottom are exclusive, so -5 to 3 paints columns 0 to 2, and a rectangle wholly
    // outside paints nothing.
    return int(std::lround(std::clamp(value, 0.0f, float(size))));
  };
  for (int y = within(top, height_); y < within(bottom, height_); ++y)
    for (int x = within(left, width_); x < within(right, width_); ++x)
      pixels_[size_t(y) * width_ + x] = colour;
}

void Canvas::drawBox(float left, float top, float right, float bottom, Colour colour) {
  // The horizontal bars reach past the sides by pen_ to close the corners.
  for (const float y : {top, bottom}) fill(left - pen_, y - pen_, right + pen_, y + pen_, colour);
  for (const float x : {left, right}) fill(x - pen_, top, x + pen_, bottom, colour);
}

void Canvas::drawDot(float x, float y, Colour colour) {
  const float radius = 2 * pen_;
  fill(x - radius, y - radius, x + radius, y + radius, colour);
}

// The rows go from the bottom up, each padded to four bytes; a pixel is blue, green, red.
bool Canvas::save(const std::string& fileName) const {
  constexpr std::uint32_t headerBytes = 54, infoBytes = 40, onePlaneOf24Bits = 24 << 16 | 1;
  const std::uint32_t width = width_, height = height_, rowBytes = (3 * width + 3) / 4 * 4;
  // The six words not listed are zero; 2 + 13 * 4 makes 54 bytes.
  const std::uint32_t header[13] = {
      headerBytes + rowBytes * height, 0, headerBytes, infoBytes, width, height, onePlaneOf24Bits};
  std::string bytes = "BM";
  for (const std::uint32_t word : header)
    for (int shift = 0; shift < 32; shift += 8) bytes += char(word >> shift);
  for (size_t y = height; y-- > 0;) {
    for (size_t x = 0; x < width; ++x) {
      const Colour pixel = pixels_[y * width + x];
      bytes += {char(pixel.blue), char(pixel.green), char(pixel.red)};
    }
    bytes.append(rowBytes - 3 * width, '\0');
  }
  std::ofstream file(fileName, std::ios::binary);
  // Flushing first lets a failed write show in the result.
  return bool(file << bytes << std::flush);
}

#include <idrel/face.h>

#include <cstdio>
#include <cstring>

int main() {
  char about[64];
  qmx_about(about, sizeof about);
  std::puts(about);

  const unsigned char pixels[6] = {0, 50, 100, 150, 200, 250};
  qmx_DCR record;
  record.putGrayByteImage(pixels, 3, 2);
  return record.imageWidth() == 3 && record.imageHeight() == 2 && std::strlen(about) == 22 ? 0 : 1;
}

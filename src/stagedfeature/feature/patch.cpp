/*
 * Builds the two integral images of a grey image in the caller's arrays and slides a window over
 * them. bindImage comes first, since it sets the corner pointers and the geometry that move then
 * shifts in step. The pointers lead into the image and the arrays, so resizing an array or binding
 * another image to it makes the patch stale.
 */
#include "stagedfeature/feature/patch.h"

#include "image/integral.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qcf_Patch, qsf_PatchBase<qcf_ColourFamily>);
KBS_CLASS(qlf_Patch, qsf_PatchBase<qlf_GreyFamily>);
KBS_CLASS(qcf_PatchBuf, kbs_Object);

template <class Family>
void qsf_PatchBase<Family>::patchFields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("width =     ", width);
  io("height =    ", height);
  io("img width = ", imgWidth);
  io("img height = ", imgHeight);
  io("int width = ", intWidth);
  io("x =         ", x);
  io("y =         ", y);
  // The pointers are not streamed, and old ones would not match the geometry just read.
  if (io.reading()) linearCorner = squaredCorner = nullptr;
}

void qcf_Patch::fields(kbs_FieldIo& io) { patchFields(io); }

void qlf_Patch::fields(kbs_FieldIo& io) {
  patchFields(io);
  io("stride =    ", stride);
  if (io.reading()) pixelCorner = nullptr;
}

template <auto integrateRow>
static const uint32_t* integrate(const kim_ByteImage& image, kbs_IntArr& buffer) {
  // Counted in 64 bits so that the check sees the true product; a 640 x 480 image needs 641 * 481
  // = 308321 entries.
  const int64_t rowLength = int64_t(image.width()) + 1;
  const int64_t entries = rowLength * (int64_t(image.height()) + 1);
  krt_require(entries <= INT32_MAX);
  buffer.setSize(int32_t(entries));
  uint32_t* const sums = reinterpret_cast<uint32_t*>(buffer.data());
  // The top row and the left column stay zero, so a box that touches the image's edge needs no
  // special case.
  std::fill_n(sums, rowLength, 0);
  for (int32_t y = 0; y < image.height(); ++y) {
    uint32_t* row = sums + (y + 1) * rowLength;
    row[0] = 0;
    integrateRow(image.row(y), image.width(), row + 1 - rowLength, row + 1);
  }
  return sums;
}

void qlf_Patch::bindImage(const kim_ByteImage& image, kbs_IntArr& lin, kbs_IntArr& sqr) {
  linearCorner = integrate<kim_integralRow>(image, lin);
  squaredCorner = integrate<kim_squaredIntegralRow>(image, sqr);
  pixelCorner = image.data();
  width = imgWidth = image.width();
  height = imgHeight = image.height();
  intWidth = width + 1;
  x = y = 0;
  stride = 1;
}

bool qlf_Patch::move(int32_t dx, int32_t dy) {
  // In 64 bits a large step cannot wrap past the range check. A window 24 wide in an image 100
  // wide may reach x = 76.
  const int64_t newX = int64_t(x) + dx, newY = int64_t(y) + dy;
  if (newX < 0 || newX + width > imgWidth || newY < 0 || newY + height > imgHeight) return false;
  x = int32_t(newX);
  y = int32_t(newY);
  // Integral rows are one entry longer than pixel rows: in an image 100 wide, a step of (2, 1)
  // moves this pointer by 102 and the other two by 103.
  pixelCorner += dy * imgWidth + dx;
  linearCorner += dy * intWidth + dx;
  squaredCorner += dy * intWidth + dx;
  return true;
}

void qcf_PatchBuf::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("lin = ", lin);
  io("sqr = ", sqr);
}

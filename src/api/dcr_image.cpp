// Pixels on their way into a record and out of it. A record keeps a colour picture as a grey one,
// which everything works on, and its colours.
#include <idrel/face.h>

#include <algorithm>

#include "cue/pre_cue.h"
#include "image/byte_image.h"
#include "image/colour_convert.h"
#include "image/rgb_byte_image.h"
#include "image/uv_byte_image.h"
#include "kernel/runtime/open_stream.h"
#include "kernel/runtime/paths.h"
#include "pipeline/record_image.h"

namespace {

// The pixels of one of the record's images, to be overwritten. Memory for them is found first and
// the record changed afterwards, for all images together: a failure leaves the old picture whole.
//
// A picture that is put in between a finder's `in` and `out` must come with the face, so it goes
// into the object that the finder holds. The old picture stays where the records of other faces
// show it, and where a model has put it aside under another id.
template <class Image>
class NewPixels {
 public:
  NewPixels(kpi_CommonDCR& record, int32_t id, int32_t width, int32_t height)
      : record_(record), id_(id), width_(width), height_(height) {
    const auto* present = kbs_maybe<Image>(record.findObject(id));
    const int32_t ids = present ? record.idCount(*present) : 0;
    othersShowIt_ = present && *present->isShared && int64_t(present->count) > ids;
    const bool isFree = ids == 1 && !othersShowIt_;
    if (isFree && present->capacity() >= int64_t(width) * height && !present->exactSize()) return;
    fresh_ = krt_new<Image>();
    fresh_->setSize(width, height);
  }

  Image& use() {
    if (othersShowIt_) record_.itemRef(id_).clear();
    const krt_TmplPtr<Image> image =
        &kbs_as<Image>(*record_.items().create(id_, Image::descriptor()));
    if (fresh_) {
      image->takePixels(*fresh_);  // fresh_ now holds the old picture, for the other ids
      record_.replace(*image, fresh_);
      record_.itemRef(id_).object = image;
    } else {
      image->setSize(width_, height_);
    }
    return *image;
  }

 private:
  kpi_CommonDCR& record_;
  int32_t id_;
  int32_t width_;
  int32_t height_;
  bool othersShowIt_;
  krt_TmplPtr<Image> fresh_;  // null when the memory at hand will do
};

const kim_ByteImage& greyImage(const kpi_CommonDCR& record) {
  const auto* main = record.find<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  return main ? *main : record.item<kim_ByteImage>(kpi_FACADE_IMAGE);
}

int64_t bytesOf(qmx_ImageType type, int32_t width, int32_t height) {
  krt_require(type == qmx_GRAY_BYTE_IMAGE || type == qmx_RGB_BYTE_IMAGE);
  // A pre-template may name any size.
  krt_require(width >= 0 && height >= 0 && int64_t(width) * height <= INT32_MAX);
  return int64_t(width) * height * (type == qmx_RGB_BYTE_IMAGE ? 3 : 1);
}

template <class Pixel>
void copyPixels(const kim_PixelImage<Pixel>& image, void* buffer) {
  std::copy_n(image.data(), image.size(), static_cast<Pixel*>(buffer));
}

void copyMainImage(const kpi_CommonDCR& record, const kim_ByteImage& grey, qmx_ImageType type,
                   void* buffer) {
  if (type == qmx_GRAY_BYTE_IMAGE) return copyPixels(grey, buffer);
  auto* out = static_cast<kbs_RGB*>(buffer);
  if (const kim_UVByteImage* chroma = kpi_recordColours(record.items()))
    kim_toRGB(grey.data(), chroma->data(), out, grey.size());
  else
    std::transform(grey.data(), grey.data() + grey.size(), out, [](uint8_t y) {
      return kbs_RGB{y, y, y};
    });
}

void copyPreCueImage(const kvc_PreCue& preCue, qmx_ImageType type, void* buffer,
                     int64_t bufferSize) {
  const auto copy = [&](auto&& image) {
    preCue.image(image);
    krt_require(bytesOf(type, image.width(), image.height()) <= bufferSize);
    copyPixels(image, buffer);
  };
  if (type == qmx_GRAY_BYTE_IMAGE)
    copy(kim_ByteImage());
  else
    copy(kim_RGBByteImage());
}

template <class Image>
void readPicture(kpi_CommonDCR& record, const char* fileName) {
  const auto image = krt_new<Image>();
  const krt_TmplPtr<ksm_InStream> in =
      ksm_openInStream(kbs_findFile(fileName, kbs_SEARCH_PATH, krt_READABLE), ksm_DETECT);
  image->read(*in);
  krt_require(!in->refused);
  record.setImage(image);
}

}  // namespace

void qmx_DCR::putImage(const void* data, unsigned int width, unsigned int height,
                       qmx_ImageType type) {
  krt_require(width <= INT32_MAX && height <= INT32_MAX);
  const int32_t w = int32_t(width), h = int32_t(height);
  krt_require(data || bytesOf(type, w, h) == 0);
  if (type == qmx_GRAY_BYTE_IMAGE) {
    NewPixels<kim_ByteImage> pixels(*record_, kpi_MAIN_BYTE_IMAGE, w, h);
    kim_ByteImage& grey = pixels.use();
    std::copy_n(static_cast<const uint8_t*>(data), grey.size(), grey.data());
    record_->items().remove(kpi_MAIN_UV_IMAGE);
  } else {
    krt_require(type == qmx_RGB_BYTE_IMAGE);
    // The larger one first: a picture that is too large is refused before anything is allocated.
    NewPixels<kim_UVByteImage> chromaPixels(*record_, kpi_MAIN_UV_IMAGE, w, h);
    NewPixels<kim_ByteImage> greyPixels(*record_, kpi_MAIN_BYTE_IMAGE, w, h);
    kim_ByteImage& grey = greyPixels.use();
    kim_UVByteImage& chroma = chromaPixels.use();
    kim_fromRGB(static_cast<const kbs_RGB*>(data), grey.data(), chroma.data(), grey.size());
  }
  record_->forgetPreprocessing();
  approved(true);
}

void qmx_DCR::putGrayByteImage(const void* data, unsigned int width, unsigned int height) {
  putImage(data, width, height, qmx_GRAY_BYTE_IMAGE);
}

void qmx_DCR::readGrayByteImage(const char* fileName) {
  readPicture<kim_ByteImage>(*record_, fileName);
}

void qmx_DCR::readImage(const char* fileName) { readPicture<kim_RGBByteImage>(*record_, fileName); }

int qmx_DCR::imageWidth() const { return greyImage(*record_).width(); }
int qmx_DCR::imageHeight() const { return greyImage(*record_).height(); }

int qmx_DCR::imageSize(qmx_ImageType type, int* width, int* height) const {
  int32_t w, h;
  if (const auto* grey = record_->find<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE)) {
    w = grey->width();
    h = grey->height();
  } else {
    const kvc_PreCue& preCue = *record_->preCue();
    w = preCue.width();
    h = preCue.height();
  }
  if (width) *width = w;
  if (height) *height = h;
  const int64_t size = bytesOf(type, w, h);
  krt_require(size <= INT32_MAX);
  return int(size);
}

void qmx_DCR::getImage(qmx_ImageType type, int* width, int* height, void* buffer,
                       int bufferSize) const {
  const auto* grey = record_->find<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  const kvc_PreCue* preCue = grey ? nullptr : record_->preCue();
  const int32_t w = grey ? grey->width() : preCue->width();
  const int32_t h = grey ? grey->height() : preCue->height();
  const int64_t size = bytesOf(type, w, h);
  krt_require(size <= bufferSize && (buffer || size == 0));
  if (grey)
    copyMainImage(*record_, *grey, type, buffer);
  else
    copyPreCueImage(*preCue, type, buffer, bufferSize);
  if (width) *width = w;
  if (height) *height = h;
}

unsigned int qmx_DCR::getGrayByteImage(void* buffer, unsigned int size) const {
  const kim_ByteImage& grey = greyImage(*record_);
  const uint32_t count = std::min(size, uint32_t(grey.size()));
  krt_require(buffer || count == 0);
  std::copy_n(grey.data(), count, static_cast<uint8_t*>(buffer));
  return count;
}

#include "image/preprocess/tone_down.h"

#include "image/byte_image.h"
#include "kernel/runtime/messages.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kim_BackgrSuppr, kbs_Object);
KBS_CLASS(kim_ToneDownBckSpp, kim_BackgrSuppr);

void kim_BackgrSuppr::setParam() { krt_fatal(); }
void kim_BackgrSuppr::setFactor(double) { krt_fatal(); }

void kim_ToneDownBckSpp::suppress(kim_Image& image, const kts_IntPolygon& polygon) {
  krt_require(image.type() == kim_BYTE_IMAGE);
  kim_ByteImage result;
  suppress(image, polygon, result);
  image.assign(result);
}

void kim_ToneDownBckSpp::suppress(kim_Image& image, int32_t margin) {
  suppress(image, margin, image);
}

void kim_ToneDownBckSpp::suppress(kim_Image& image, const kts_IntRect& rect, int32_t margin) {
  suppress(image, rect, margin, image);
}

ksm_InStream& kim_ToneDownBckSpp::read(ksm_InStream& in) {
  if (kbs_ClassId::peek(in).isKindOf(descriptor())) return kbs_ObjectImpl::read(in);
  krt_warning("ksm_InStream& kim_ToneDownBckSpp::read( ksm_InStream& inA ): old format detected");
  return in;
}

// Text: "kim_ToneDownBckSpp 1.00 tone decrease factor per pixel = 0.8" and a line for the average.
void kim_ToneDownBckSpp::fields(kbs_FieldIo& io) {
  io.inlineVersion(100);
  io("tone decrease factor per pixel = ", toneDecreaseFactor);
  io("pixel average type = ", pixelAvgType, kim_pixelAvgTypeNames);
}

#include "cue/pre_cue.h"

#include "image/byte_image.h"
#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"
#include "image/uv_byte_image.h"
#include "kernel/runtime/mem_out_stream.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kvc_PreCue, kbs_Object);
KBS_ABSTRACT_CLASS(kvc_PreCueCreator, kbs_Object);

int32_t kvc_PreCue::binarySize() const {
  ksm_MemOutStream blob(ksm_BINARY);
  write(blob);
  return int32_t(blob.size());
}

void kvc_PreCue::graph(kgp_SpatialGraph&) const { krt_fatal(); }
void kvc_PreCue::image(kim_ByteImage&) const { krt_fatal(); }
void kvc_PreCue::uvImage(kim_UVByteImage&) const { krt_fatal(); }

void kvc_PreCue::image(kim_SegmLCByteImage& out) const {
  krt_require(hasImage());
  const auto luminance = krt_new<kim_ByteImage>();
  image(*luminance);
  if (!hasColor()) {
    out.assign(*luminance);
    return;
  }
  const auto chroma = krt_new<kim_UVByteImage>();
  uvImage(*chroma);
  out.setImages(luminance, chroma);  // reads their sizes, so they must be filled first
}

void kvc_PreCue::image(kim_RGBByteImage& out) const {
  krt_require(hasImage());
  if (hasColor()) {
    kim_SegmLCByteImage picture;
    image(picture);
    out.assign(picture);
  } else {
    kim_ByteImage picture;
    image(picture);
    out.assign(picture);
  }
}

void kvc_PreCue::image(kim_Image& out) const {
  if (auto* grey = kbs_maybe<kim_ByteImage>(&out)) return image(*grey);
  if (auto* segmented = kbs_maybe<kim_SegmLCByteImage>(&out)) return image(*segmented);
  if (auto* chroma = kbs_maybe<kim_UVByteImage>(&out)) return uvImage(*chroma);
  if (auto* rgb = kbs_maybe<kim_RGBByteImage>(&out)) return image(*rgb);
  krt_fatal();
}

bool kvc_PreCue::operator==(const kbs_Object& other) const { return other.isKindOf(descriptor()); }

kbs_ObjectRef kvc_PreCueCreator::create(const kim_Image& image, const kgp_SpatialGraph& graph,
                                        int32_t id) const {
  kbs_ObjectRef preCue(preCueClass());
  fill(image, graph, id, preCue.as<kvc_PreCue>());
  return preCue;
}

bool kvc_PreCueCreator::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

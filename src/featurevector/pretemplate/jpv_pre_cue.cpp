#include "featurevector/pretemplate/jpv_pre_cue.h"

#include <cmath>

#include "featurevector/pretemplate/face_crop.h"
#include "featurevector/pretemplate/graph_record.h"
#include "featurevector/pretemplate/jpv_coder.h"
#include "featurevector/pretemplate/summed_fields.h"
#include "image/preprocess/warp.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qpt_JpvPreCue, kvc_PreCue);

// A block of 64 pixels takes at least two bytes, and the Huffman code at least one bit for each.
static constexpr int64_t maxPixelsPerByte = 256;
static constexpr int64_t harmlessPixels = 1 << 20;

// Both sides were rounded from one length, so each may be off by a pixel of its own.
static bool isScaledSide(int32_t chromaSide, int32_t greySide, double scale) {
  return std::fabs(chromaSide - greySide * scale) <= 1 + scale;
}

void qpt_JpvPreCue::computeBinarySize() { blobSize = binarySize(); }

void qpt_JpvPreCue::graph(kgp_SpatialGraph& out) const { out = qpt_decodeGraph(graphData); }

void qpt_JpvPreCue::image(kim_ByteImage& out) const {
  qpt_Jpv(yParam).decodeImage(yData, out);
  krt_require(out.width() == cropWidth && out.height() == cropHeight);
}

void qpt_JpvPreCue::uvImage(kim_UVByteImage& out) const {
  krt_require(std::isfinite(uvScale) && uvScale > 0);
  const qpt_Jpv coder(uvParam);
  if (uvScale == 1) {
    coder.decodeChroma(uvData, out);
    krt_require(out.width() == cropWidth && out.height() == cropHeight);
    return;
  }

  kim_UVByteImage coded;
  coder.decodeChroma(uvData, coded);
  krt_require(isScaledSide(coded.width(), cropWidth, uvScale) &&
              isScaledSide(coded.height(), cropHeight, uvScale));
  // A small blob must not get gigabytes by naming a size that it doesn't have.
  krt_require(int64_t(cropWidth) * cropHeight <= harmlessPixels + maxPixelsPerByte * yData.size());
  const kts_Float2DAlt toFullSize({0, 0}, kts_Float2DMat::diagonal(1 / uvScale));
  kim_warpUV(out, coded, toFullSize, cropWidth, cropHeight, qpt_SAMPLING_DISTANCE, true);
}

void qpt_JpvPreCue::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  qpt_summedFields(io, descriptor(), [this](kbs_FieldIo& inner) { contents(inner); });
  if (!io.reading()) return;
  for (const int32_t side : {cropWidth, cropHeight})
    krt_require(side >= 0 && side <= qpt_MAX_CROP_SIDE);
}

void qpt_JpvPreCue::contents(kbs_FieldIo& io) {
  io("id =          ", cueId);
  io("width =       ", cropWidth);
  io("height =      ", cropHeight);
  io("binary size = ", blobSize);
  io("y data =      ", yData);
  io("uv data =     ", uvData);
  io("graph data =  ", graphData);
  io("uv scale =    ", uvScale);
  io("y param =     ", yParam);
  io("uv param =    ", uvParam);
}

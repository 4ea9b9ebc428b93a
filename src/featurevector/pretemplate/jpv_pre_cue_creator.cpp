/*
 * Makes the compact pre-cue of a face from an image and its graph. The pose between the reference
 * graph and the given one fixes a crop, and picture, chroma and graph are all coded in the frame
 * of that crop. The cut grey picture stays in a scratch image from which fill() takes the size,
 * the contrast and the picture, so cutting comes first.
 */
#include "featurevector/pretemplate/jpv_pre_cue_creator.h"

#include "detector/pose_geometry.h"
#include "detector/rotation.h"
#include "featurevector/pretemplate/graph_record.h"
#include "featurevector/pretemplate/jpv_coder.h"
#include "featurevector/pretemplate/jpv_pre_cue.h"
#include "image/preprocess/warp.h"
#include "image/segm_lc_byte_image.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qpt_JpvPreCueCreator, kvc_PreCueCreator);

namespace {

kts_Float3DMat withoutTiltAndPan(const kts_Float3DMat& pose) {
  kts_FloatVec params = qde_paramsFromScaledRotation(pose, qde_PAN_FIRST);
  params[0] = params[1] = 0;
  return qde_scaledRotationFromParams(params, qde_PAN_FIRST);
}

// The standard deviation of the grey levels inside the central ellipse.
double contrastOf(const kim_ByteImage& crop, int32_t radius) {
  if (crop.size() == 0) return 0;
  const qpt_CentralEllipse ellipse(crop.width(), crop.height(), radius);
  // In 32 bits the sum of squares could overflow after 33026 white pixels, each of which adds
  // 65025.
  int64_t count = 0, sum = 0, sumOfSquares = 0;
  for (int32_t y = 0; y < crop.height(); ++y) {
    for (int32_t x = 0; x < crop.width(); ++x) {
      if (!ellipse.isInside(x, y)) continue;
      ++count;
      sum += crop(x, y);
      sumOfSquares += crop(x, y) * crop(x, y);
    }
  }
  if (count == 0) return 0;
  const float mean = float(sum) / float(count);
  const float variance = float(sumOfSquares) / float(count) - mean * mean;
  // Rounding can push the variance of an even crop just below 0, where the root would be NaN.
  return variance < 0 ? 0 : std::sqrt(double(variance));
}

}  // namespace

const kbs_ClassId& qpt_JpvPreCueCreator::preCueClass() const { return qpt_JpvPreCue::descriptor(); }

// The reference graph in pixels of the crop, with the centre of the crop at the origin.
kgp_SpatialGraph qpt_JpvPreCueCreator::centredReference() const {
  kgp_SpatialGraph reference = refGraph.as<kgp_SpatialGraph>();
  const float distance = refDistance.compute(reference);
  krt_require(distance > 0);
  reference.scaleAroundCenter(refDistance.value / distance, {}, reference, kgp_ALL_NODES);
  // The offset applies after scaling, so it is in crop pixels. With the centre at (3, 4, 0) and
  // refCenter (0, 10, 0), the point (3, 14, 0) moves to the origin.
  reference.translateAll(kts_Float3DVec() - (reference.center(kgp_ALL_NODES) + refCenter));
  return reference;
}

qpt_FaceCrop qpt_JpvPreCueCreator::cropOf(const kgp_SpatialGraph& graph) const {
  kts_Float3DAlt face = qde_requirePose(centredReference(), graph);
  const auto scale = float(std::cbrt(double(face.mat.det())));
  if (!upright)
    return qpt_FaceCrop::around(face.vec, scale, qpt_rolledSize(face.mat, refWidth, refHeight));

  // A scale that is zero, infinite or NaN must stop here, since the pose is inverted below.
  krt_require(std::isnormal(scale));
  face.mat = withoutTiltAndPan(face.mat);
  qpt_FaceCrop crop = {face.invert(), {refWidth, refHeight}};
  // The inverted pose puts the origin of the reference at 0; half the size moves it to the middle
  // of the crop.
  crop.map.vec += {refWidth / 2, refHeight / 2, 0};
  return crop;
}

qpt_JpvParam qpt_JpvPreCueCreator::paramFor(const kim_ByteImage& crop) const {
  qpt_JpvParam param = yParam;
  // A crop with half the reference contrast gets half the floor and factor, so 10 and 7 become 5
  // and 3.5, while base stays. Without contrast both become 0, and stepTable() then gives steps of
  // 1 to all but the DC coefficient.
  if (yRefContrast > 0) {
    const auto factor = float(contrastOf(crop, yParam.radius) / yRefContrast);
    param.floor *= factor;
    param.factor *= factor;
  }
  return param;
}

void qpt_JpvPreCueCreator::encodeColour(const kim_Image& image, qpt_FaceCrop crop,
                                        kbs_ByteArr& out) const {
  const auto* colour = kbs_maybe<kim_SegmLCByteImage>(&image);
  if (!colour || !allowColor) return out.setSize(0);
  const kim_UVByteImage& chroma = colour->uv();
  krt_require(chroma.width() == colour->width() && chroma.height() == colour->height() &&
              colour->uvOffsetX() == 0 && colour->uvOffsetY() == 0);
  // Map and size are scaled together, so the crop covers the same part of the image. It is a copy,
  // and the caller goes on to use the unscaled one for the graph.
  crop.map.mat *= uvScale;
  crop.map.vec *= uvScale;
  crop.size *= uvScale;
  kim_warpUV(*chromaCrop_, chroma, crop.map.float2DAlt(), crop.width(), crop.height(),
             qpt_SAMPLING_DISTANCE, true);
  qpt_Jpv(uvParam).encodeChroma(*chromaCrop_, out);
}

void qpt_JpvPreCueCreator::fill(const kim_Image& image, const kgp_SpatialGraph& graph, int32_t id,
                                kvc_PreCue& out) const {
  auto& cue = kbs_as<qpt_JpvPreCue>(out);
  const qpt_FaceCrop crop = cropOf(graph);
  crop.cut(kim_greyPlane(image), *greyCrop_);

  cue.cueId = id;
  cue.cropWidth = greyCrop_->width();
  cue.cropHeight = greyCrop_->height();
  // The adjusted parameters go into the cue, since the coded picture doesn't carry them and
  // decoding needs the same ones.
  cue.yParam = paramFor(*greyCrop_);
  qpt_Jpv(cue.yParam).encodeImage(*greyCrop_, cue.yData);
  cue.uvScale = uvScale;
  cue.uvParam = uvParam;
  encodeColour(image, crop, cue.uvData);
  cue.graphData =
      qpt_encodeGraph(kgp_SpatialGraph(graph).transform(crop.map, graph, kgp_ALL_NODES));
  cue.computeBinarySize();
}

void qpt_JpvPreCueCreator::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("ref graph =    ", refGraph);
  io("upright =      ", upright);
  io("allow color =  ", allowColor);
  // Of these fields only the reference distance depends on the version.
  refDistance.field(io, "ref distance = ", version <= 100);
  io("ref center =   ", refCenter);
  io("ref width =    ", refWidth);
  io("ref height =   ", refHeight);
  io("uv scale = ", uvScale);
  io("y param =  ", yParam);
  io("uv param = ", uvParam);
  io("y ref contrast = ", yRefContrast);
}

/*
 * Fits the reference graph to the landmarks of a face and derives from that pose the centre, the
 * size and the scale of the crop. The scale selects one of three ways to cut, and each of them
 * fills the crop and moves the landmarks into its pixels. The size and the hash are computed last,
 * because they cover everything else.
 */
#include "featurevector/pretemplate/scl_pre_cue_creator.h"

#include <numeric>

#include "detector/pose_geometry.h"
#include "detector/ref_distance.h"
#include "featurevector/pretemplate/face_crop.h"
#include "featurevector/pretemplate/scl_pre_cue.h"
#include "image/segm_lc_byte_image.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qpt_SclPreCueCreator, kvc_PreCueCreator);

namespace {

struct Face {
  kts_Float3DVec centre;  // in the image
  float scale;            // pixels of the image for one of a crop at the wanted scale
  kts_Float2DVec size;    // of that crop
};

// A NaN is fatal. The clamp keeps the value within int32_t, and so the difference of two such
// values, which is at most 2e9.
int32_t toPixel(float coordinate) {
  krt_require(!std::isnan(coordinate));
  return krt_toInt32(std::clamp(coordinate, -1e9f, 1e9f));
}

kts_IntRect sectionOf(const Face& face, const kim_ByteImage& source) {
  const kts_FloatRect box(kts_Float2DVec(face.centre), face.scale * face.size.x,
                          face.scale * face.size.y);
  // The upper bounds are exclusive, so 1 is added to keep the pixel in which the box ends: an edge
  // at 20.6 gives the bound 21.
  const kts_IntRect pixels(toPixel(box.vecMin.x), toPixel(box.vecMin.y), toPixel(box.vecMax.x + 1),
                           toPixel(box.vecMax.y + 1));
  return kts_IntRect().intersect(pixels, kts_IntRect(0, 0, source.width(), source.height()));
}

// Takes the corner of the clipped section, not of the face box, so the landmarks still match the
// crop when the face reaches over the border of the picture.
void moveInto(const kts_IntRect& section, kgp_SpatialGraph& graph) {
  graph.translate2D({float(-section.vecMin.x), float(-section.vecMin.y)}, kgp_ALL_NODES);
}

// Every pixel becomes the mean of factor x factor pixels. What is left over is dropped.
void reduce(const kim_ByteImage& source, const kts_IntRect& section, int32_t factor,
            kim_ByteImage& out) {
  out.setSize(section.width() / factor, section.height() / factor);
  // A section narrower or lower than the factor leaves no pixel at all.
  if (out.size() == 0) return;
  const auto weight = float(1 / (double(factor) * factor));
  // Holds one sum for each source column of the current output row. Rows are added up first, then
  // groups of neighbouring columns: with factor 2, the pixels 10, 11, 12 and 14 give 47, and 47 *
  // 0.25 = 11.75 is rounded to 12.
  krt_TmplArr<uint32_t> columnSums(out.width() * factor);
  for (int32_t y = 0; y < out.height(); ++y) {
    columnSums.fill(0);
    for (int32_t i = 0; i < factor; ++i) {
      const uint8_t* pixel = &source(section.vecMin.x, section.vecMin.y + y * factor + i);
      for (uint32_t& sum : columnSums) sum += *pixel++;
    }
    for (int32_t x = 0; x < out.width(); ++x) {
      const uint32_t* first = &columnSums[x * factor];
      const int64_t sum = std::accumulate(first, first + factor, int64_t(0));
      out(x, y) = uint8_t(std::clamp(krt_roundToInt32(float(sum) * weight), 0, 255));
    }
  }
}

void cutAsItIs(const kim_ByteImage& source, const Face& face, qpt_SclPreCue& cue) {
  const kts_IntRect section = sectionOf(face, source);
  cue.crop.assignSection(source, section);
  moveInto(section, cue.cropGraph);
}

void cutResampled(const kim_ByteImage& source, const Face& face, qpt_SclPreCue& cue) {
  const auto crop = qpt_FaceCrop::around(face.centre, face.scale, face.size);
  crop.cut(source, cue.crop);
  // The map that belongs to the crop also carries the landmarks over, so both stay aligned.
  cue.cropGraph.transform(crop.map, cue.cropGraph, kgp_ALL_NODES);
}

void cutReduced(const kim_ByteImage& source, const Face& face, qpt_SclPreCue& cue) {
  // Only the whole part of the scale counts, so the crop may exceed the wanted size: a scale of
  // 2.7 is reduced by 2 and comes out 1.35 times as large.
  const int32_t factor = krt_toInt32(face.scale);
  krt_require(factor > 0);
  const kts_IntRect section = sectionOf(face, source);
  reduce(source, section, factor, cue.crop);
  // This must precede the scaling, which is around (0, 0): the corner of the section has to be the
  // origin by then.
  moveInto(section, cue.cropGraph);
  cue.cropGraph.scaleAroundCenter(float(1.0 / factor), {}, cue.cropGraph, kgp_ALL_NODES);
}

}  // namespace

float qpt_eyeDistance(const kgp_SpatialGraph& graph) { return qde_RefDistance().compute(graph); }

const kbs_ClassId& qpt_SclPreCueCreator::preCueClass() const { return qpt_SclPreCue::descriptor(); }

void qpt_SclPreCueCreator::fill(const kim_Image& image, const kgp_SpatialGraph& graph, int32_t id,
                                kvc_PreCue& out) const {
  auto& cue = kbs_as<qpt_SclPreCue>(out);
  const kim_ByteImage& source = kim_greyPlane(image);
  const auto& reference = refGraph.as<kgp_SpatialGraph>();
  const float eyeDistance = qpt_eyeDistance(reference);
  // The distance is -1 when the reference graph lacks an eye node, so such a graph is refused
  // here.
  krt_require(eyeDistance > 0 && refDistance > 0);

  // Converts crop pixels to units of the reference graph: eyes 120 units apart and a refDistance
  // of 60 give 2.
  const float unitsPerPixel = eyeDistance / refDistance;
  kts_Float3DVec offset = refCenter;
  offset *= unitsPerPixel;
  const kts_Float3DAlt pose = qde_requirePose(reference, graph);
  // The determinant grows with the cube of a uniform scale, hence the cube root: a pose that
  // enlarges by 3 has determinant 27, and with 2 units per pixel the scale becomes 6.
  const Face face = {pose.map(reference.center(kgp_ALL_NODES) + offset),
                     float(unitsPerPixel * std::cbrt(double(pose.mat.det()))),
                     qpt_rolledSize(pose.mat, refWidth, refHeight)};

  // Still in image coordinates; the cut functions change it in place.
  cue.cropGraph = graph;
  // With sclThr 1.5, a scale of 1.2 keeps its pixels and 1.8 is resampled. With sclThr 2.5, a
  // scale of 3.4 is reduced by 3.
  if (sclThr > face.scale)
    cutAsItIs(source, face, cue);
  else if (sclThr < 2)
    cutResampled(source, face, cue);
  else
    cutReduced(source, face, cue);
  cue.cueId = id;
  cue.computeBinarySizeAndHash();
}

void qpt_SclPreCueCreator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("ref graph =    ", refGraph);
  io("ref distance = ", refDistance);
  io("ref center =   ", refCenter);
  io("ref width =    ", refWidth);
  io("ref height =   ", refHeight);
  io("scl thr =      ", sclThr);
}

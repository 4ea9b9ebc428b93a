/*
 * Finds the upright window that belongs to a face and lets a patch feature judge the pixels in it.
 * `evaluate` derives the window from the landmarks, answers 0 for one it can't use, and then has
 * `judge` look either at the whole picture or at an equalised section around the face. The scanner
 * and the subimage are made anew in each call.
 */
#include "facerec/gender/rect_gender_feature.h"

#include <algorithm>

#include "facerec/gender/patch_judge.h"
#include "graph/graph_pair.h"
#include "image/face_side.h"
#include "image/preprocess/hist_equalization.h"
#include "kernel/basic/exact_field.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/scan/sat_scanner.h"

KBS_CLASS(qgc_RectGenderFeature, kbs_Object);

// In pixels. A face that fills the picture needs less than three times its width and height. What a
// larger subimage adds would only repeat the picture's border.
static double largestSubimage(const kim_ByteImage& picture) {
  // A picture of 640 x 480 allows 1048576 + 9 x 307200 = 3813376 pixels.
  constexpr double harmlessPixels = 1 << 20;
  return harmlessPixels + 9.0 * picture.size();
}

// The corner of the window that lies on the face is turned back about the window's centre.
kts_Float3DVec qgc_RectGenderFeature::windowOf(const kgp_SpatialGraph& graph) const {
  // This maps the patch to the picture, so `onFace.vec` is where the patch's corner (0, 0) lands.
  // Take a patch of 28 x 28 at scale 2 whose centre lands on (100, 100). If the face is upside
  // down, the corner lands on (128, 128) and is turned back to (72, 72).
  const kts_Float2DAlt onFace = kgp_alt2D(refGraph, graph, kts_RIGID);
  const auto angle = float(std::atan2(double(onFace.mat.xy), double(onFace.mat.xx)));
  const kts_Float2DVec centre = onFace.map({0.5f * float(patchWidth), 0.5f * float(patchHeight)});
  const kts_Float2DVec corner = kts_Float2DAlt().initRotation(angle, centre).map(onFace.vec);
  // The map scales both axes alike, so its determinant is the square of the scale.
  return {corner.x, corner.y, std::sqrt(std::fabs(onFace.mat.det()))};
}

kts_IntRect qgc_RectGenderFeature::surroundings(const kts_Float3DVec& window) const {
  // A patch width of 28 with a border of 2 at scale 1.5 gives a size of 42 and a margin of 3. A
  // window at x = 10 then needs the section from 7 to 55.
  const auto scaled = [&](int32_t length) { return int32_t(float(length) * window.z); };
  const kts_Int2DVec corner(krt_toInt32(window.x), krt_toInt32(window.y));
  const kts_Int2DVec size(scaled(patchWidth), scaled(patchHeight));
  const kts_Int2DVec margin(scaled(borderWidth), scaled(borderHeight));
  return {corner - margin, corner + size + margin};
}

float qgc_RectGenderFeature::judge(const kim_ByteImage& image, const kts_Float3DVec& window) const {
  qpf_SatScanner scanner;
  static_cast<qpf_SatScanParam&>(scanner) = {.patchWidth = patchWidth,
                                             .patchHeight = patchHeight,
                                             .minScale = window.z,
                                             .maxScale = -1,
                                             .scaleStep = scaleStep,
                                             .borderWidth = borderWidth,
                                             .borderHeight = borderHeight};
  scanner.init(image, {});
  const qpf_Size size = scanner.patchSize();
  // At scale 1 the border may make room for a window that is larger than the picture.
  if (window.z > std::max(scanner.maxUsableScale(), 1.0f) || !scanner.moveToWindow(window) ||
      !size.fitsInto({scanner.paddedWidth(), scanner.paddedHeight()}))
    return 0;
  return qgc_judgePatch(featureArr, scanner.windowPixels(), scanner.paddedWidth(), size);
}

float qgc_RectGenderFeature::evaluate(const kim_ByteImage& image,
                                      const kgp_SpatialGraph& graph) const {
  constexpr float farAway = 1e9f;  // The corners of a subimage must fit into int32.
  const kts_Float3DVec window = windowOf(graph);
  const bool isPlaced =
      std::fabs(window.x) < farAway && std::fabs(window.y) < farAway && window.z < farAway;
  // The conditions are put so that NaN fails them, since comparisons with it are false. Landmarks
  // that give no proper map therefore end here.
  if (!(window.z >= 1) || !isPlaced || image.size() == 0) return 0;
  krt_require(patchWidth >= 1 && patchHeight >= 1 && borderWidth >= 0 && borderHeight >= 0);
  const int32_t area =
      kim_faceSide(patchWidth + 2.0 * borderWidth) * kim_faceSide(patchHeight + 2.0 * borderHeight);
  if (!useSubimage) return judge(image, window);

  // The area grows with the square of the scale: 32 x 32 pixels with the border become 102400 at
  // scale 10. This must be tested before the section is cut, as the subimage gets that size.
  if (double(area) * window.z * window.z > largestSubimage(image)) return 0;
  const kts_IntRect section = surroundings(window);
  kim_ByteImage subimage;
  subimage.assignSection(image, section);
  kim_HistEqualization().equalize(subimage, subimage);
  // In the subimage positions count from the section's corner. A window at 10 in a section that
  // starts at 7 is at 3 there.
  return judge(subimage, window - kts_Float3DVec(kts_Float2DVec(section.vecMin)));
}

void qgc_RectGenderFeature::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("feature arr = ", featureArr);
  io("patch width = ", patchWidth);
  io("patch height = ", patchHeight);
  io("scale step = ", scaleStep);
  io("border width = ", borderWidth);
  io("border height = ", borderHeight);
  io("ref graph = ", refGraph);
  // A file of version 100 lacks this field, and the flag keeps its value.
  if (version > 100) kbs_exactField(io, "use subimage = ", useSubimage);
}

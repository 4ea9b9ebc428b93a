#include "facerec/gender/rect_gender_feature.h"

#include "facerec/gender/patch_judge.h"
#include "featurevector/creator/face_normalisation.h"
#include "image/preprocess/hist_equalization.h"
#include "kernel/basic/exact_field.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/scan/sat_scanner.h"

KBS_CLASS(qgc_RectGenderFeature, kbs_Object);

// The corner of the window that lies on the face is turned back about the window's centre.
kts_Float3DVec qgc_RectGenderFeature::windowOf(const kgp_SpatialGraph& graph) const {
  const kts_Float2DAlt onFace = kgp_alt2D(refGraph, graph, kts_RIGID);
  const auto angle = float(std::atan2(double(onFace.mat.xy), double(onFace.mat.xx)));
  const kts_Float2DVec centre = onFace.map({0.5f * float(patchWidth), 0.5f * float(patchHeight)});
  const kts_Float2DVec corner = kts_Float2DAlt().initRotation(angle, centre).map(onFace.vec);
  return {corner.x, corner.y, std::sqrt(std::fabs(onFace.mat.det()))};
}

kts_IntRect qgc_RectGenderFeature::surroundings(const kts_Float3DVec& window) const {
  const auto scaled = [&](int32_t length) { return qfr_imageSide(float(length) * window.z); };
  const kts_Int2DVec corner(krt_toInt32(window.x), krt_toInt32(window.y));
  const kts_Int2DVec size(scaled(patchWidth), scaled(patchHeight));
  const kts_Int2DVec margin(scaled(borderWidth), scaled(borderHeight));
  return {corner - margin, corner + size + margin};
}

float qgc_RectGenderFeature::judge(const kim_ByteImage& image, const kts_Float3DVec& window) const {
  qpf_SatScanner scanner;
  static_cast<qpf_SatScanParam&>(scanner) = {.patchWidth = patchWidth,
                                             .patchHeight = patchHeight,
                                             .minScale = 1,
                                             .maxScale = -1,
                                             .scaleStep = scaleStep,
                                             .borderWidth = borderWidth,
                                             .borderHeight = borderHeight};
  scanner.init(image, {});
  const qpf_Size size = scanner.patchSize();
  if (!scanner.moveToWindow(window) || scanner.scale() != window.z ||
      !size.fitsInto({scanner.paddedWidth(), scanner.paddedHeight()}))
    return 0;
  return qgc_judgePatch(featureArr, scanner.windowPixels(), scanner.paddedWidth(), size);
}

float qgc_RectGenderFeature::evaluate(const kim_ByteImage& image,
                                      const kgp_SpatialGraph& graph) const {
  constexpr float farAway = 1e9f;  // The corners of a subimage must fit into int32.
  const kts_Float3DVec window = windowOf(graph);
  const bool isPlaced = std::fabs(window.x) < farAway && std::fabs(window.y) < farAway;
  if (!(window.z >= 1) || !isPlaced || image.size() == 0) return 0;
  if (!useSubimage) return judge(image, window);

  const kts_IntRect section = surroundings(window);
  kim_ByteImage subimage;
  subimage.assignSection(image, section);
  kim_HistEqualization().equalize(subimage, subimage);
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
  if (version > 100) kbs_exactField(io, "use subimage = ", useSubimage);
}

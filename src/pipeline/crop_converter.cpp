#include "pipeline/crop_converter.h"

#include <algorithm>
#include <iterator>

#include "geometry/cluster2d.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "image/face_side.h"
#include "image/image_info.h"
#include "image/preprocess/relative_rect.h"
#include "image/preprocess/tone_down.h"
#include "kernel/runtime/messages.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/record_image.h"

KBS_CLASS(kpi_CrpRszCnv, kpi_Module);

namespace {

// In the order in which they stand in for each other.
constexpr kpi_SectionType regionSources[] = {kpi_GRAPH_BOUNDING_BOX, kpi_POI_BOUNDING_BOX,
                                             kpi_BOUNDING_BOX, kpi_WHOLE_IMAGE};

bool cornersFitIntoInt32(const kts_FloatRect& rect) {
  const auto fits = [](float v) { return v >= -1e9f && v <= 1e9f; };
  return fits(rect.vecMin.x) && fits(rect.vecMin.y) && fits(rect.vecMax.x) && fits(rect.vecMax.y);
}

}  // namespace

// False when this source has no region to offer.
bool kpi_CrpRszCnv::region(kpi_SectionType source, const Inputs& inputs, kts_FloatRect& out) const {
  const int32_t imageWidth = inputs.image->width();
  const int32_t imageHeight = inputs.image->height();
  const bool sized = srcWidth > 0 && srcHeight > 0;
  const auto choose = [&](const kts_Float2DVec& middle, const kts_FloatRect& box) {
    const kts_FloatRect whole =
        sized ? kts_FloatRect(middle, srcWidth * imageWidth, srcHeight * imageHeight) : box;
    out = kim_relativeFloatRect(whole, subBoundingBox);
  };
  if (source == kpi_GRAPH_BOUNDING_BOX) {
    if (!inputs.graph) return false;
    const auto& graph = kbs_as<kgp_SpatialGraph>(*inputs.graph);
    choose(kts_Float2DVec(graph.center(kgp_ALL_NODES)), graph.boundingBox(groupIdMask));
    return graph.nodeCount() > 0 && !out.isEmpty();
  }
  if (source == kpi_POI_BOUNDING_BOX) {
    if (!inputs.cluster) return false;
    const auto& cluster = kbs_as<kge_Cluster2D>(*inputs.cluster);
    choose(cluster.center(), cluster.boundingBox());
    return cluster.size() > 0 && !out.isEmpty();
  }
  if (source == kpi_BOUNDING_BOX) {
    const kts_FloatRect& box = inputs.info->boundingBox;
    choose(box.center(), box);
    return !box.isEmpty();
  }
  const kts_IntRect image(0, 0, imageWidth, imageHeight);
  if (sized)
    choose(kts_Float2DVec(float(imageWidth / 2), float(imageHeight / 2)), {});
  else
    out = kim_relativeRect(image, subBoundingBox);
  return true;
}

// The part of the picture that will fill the new one.
kts_FloatRect kpi_CrpRszCnv::cropFrame(const Inputs& inputs) const {
  const auto* source =
      std::find(std::begin(regionSources), std::end(regionSources), imageSectionType);
  krt_require(source != std::end(regionSources));
  kts_FloatRect frame;
  while (!region(*source, inputs, frame)) {
    krt_require(actionType == kpi_FALLBACK);
    ++source;
  }

  if (cropOnly) {
    const kts_Float2DVec middle = frame.center();
    const int32_t x = krt_toInt32(double(middle.x) - width * 0.5);
    const int32_t y = krt_toInt32(double(middle.y) - height * 0.5);
    frame.set(float(x), float(y), float(double(x) + width), float(double(y) + height));
  } else {
    frame = frame.scaled(*source == kpi_WHOLE_IMAGE ? 1 : 1 / objectSizeRatio);
  }
  if (frame.height() <= 0) {
    krt_warning("kpi_CrpRszCnv::inProcess(): height of region of interest is zero");
    frame.setCentered(frame.center(), 10, 10);
  }
  if (frame.width() <= 0) {
    krt_warning("kpi_CrpRszCnv::inProcess(): width of region of interest is zero");
    frame.setCentered(frame.center(), 10, 10);
  }
  if (lockAspectRatio) {
    const float w = frame.width();
    const float h = frame.height();
    if (width * h > height * w)
      frame.setCentered(frame.center(), width * h / height, h);
    else if (height * w > width * h)
      frame.setCentered(frame.center(), w, height * w / width);
  }
  krt_require(cornersFitIntoInt32(frame));
  return frame;
}

void kpi_CrpRszCnv::inProcess() {
  const bool cutsOutFace = imageSectionType != kpi_WHOLE_IMAGE;
  if (cutsOutFace) krt_require(std::max(width, height) <= kim_MAX_FACE_SIDE);
  const auto optional = [&](int32_t id) {
    return id == kpi_UNUSED ? nullptr : record_.findObject(id);
  };
  const Inputs inputs = {&record_.item<kim_Image>(inImageId),
                         &record_.item<kim_ImageInfo>(inImageInfoId), optional(inGraphId),
                         optional(inPoiClusterId)};
  // A finder that found nothing leaves no face to cut out.
  kts_FloatRect face;
  if (!record_.approved() && actionType != kpi_FALLBACK && !region(imageSectionType, inputs, face))
    return;

  // Taken first, since the output may overwrite the input.
  const kts_FloatRect picture(0, 0, float(inputs.image->width()), float(inputs.image->height()));
  const kts_IntRect section = kts_IntRect().setRounded(cropFrame(inputs), kts_ROUND_NEAREST);

  auto& out = record_.make<kim_ByteImage>(outImageId, inputs.image.get());
  const kts_FloatRect frame(out.scale(*inputs.image, section, width, height));
  kpi_dropOldColours(record_, out);

  // What lies outside the picture repeats its border: that is background.
  kts_FloatRect covered;
  covered.intersect(frame, picture);
  if (!covered.isEmpty()) {
    covered.mapToGrid(covered, kts_IntRect(frame), width, height);
    if (covered.vecMin.x > 0 || covered.vecMin.y > 0 || width > covered.vecMax.x ||
        height > covered.vecMax.y)
      kim_ToneDownBckSpp().suppress(out, kts_IntPolygon(covered));
  }
  record_.make<kts_FloatRectObj>(kpi_MAIN_ROI).rect = frame;
  moveLandmarks(inputs, frame);
}

void kpi_CrpRszCnv::moveLandmarks(const Inputs& inputs, const kts_FloatRect& frame) {
  const kts_IntRect grid(frame);
  if (outImageInfoId != kpi_UNUSED) {
    auto& info = record_.make<kim_ImageInfo>(outImageInfoId);
    info = *inputs.info;
    info.boundingBox.mapToGrid(info.boundingBox, grid, width, height);
    info.boundingPolygon.mapToGrid(info.boundingPolygon, frame, width, height);
  }
  if (outGraphId != kpi_UNUSED && inputs.graph) {
    krt_require(inputs.graph->classId().id == kgp_SpatialGraph::descriptor().id);
    record_.make<kgp_SpatialGraph>(outGraphId)
        .scaleToBox(kbs_as<kgp_SpatialGraph>(*inputs.graph), grid, width, height);
  }
  if (outPoiClusterId != kpi_UNUSED && inputs.cluster)
    record_.make<kge_Cluster2D>(outPoiClusterId)
        .normalize(kbs_as<kge_Cluster2D>(*inputs.cluster), frame, float(width), float(height));
}

void kpi_CrpRszCnv::fields(kbs_FieldIo& io) {
  const int32_t version = io.valueVersion(203);
  io("action type =           ", actionType, kpi_actionTypeNames);
  io("image section type =    ", imageSectionType, kpi_sectionTypeNames);
  io("group id mask =         ", groupIdMask);
  io.label("sub bounding box:");
  io.lineEnd();
  subBoundingBox.fields(io);
  io.lineEnd();
  io("width =              ", width);
  io("height =             ", height);
  io("object size ratio =  ", objectSizeRatio);
  io("in image id =        ", inImageId, kpi_objectIdNames);
  io("in image info id =   ", inImageInfoId, kpi_objectIdNames);
  io("in graph id =        ", inGraphId, kpi_objectIdNames);
  if (version > 201) io("in poi cluster id =  ", inPoiClusterId, kpi_objectIdNames);
  io("out image id =       ", outImageId, kpi_objectIdNames);
  io("out image info id =  ", outImageInfoId, kpi_objectIdNames);
  io("out graph id =       ", outGraphId, kpi_objectIdNames);
  if (version > 201) io("out poi cluster id = ", outPoiClusterId, kpi_objectIdNames);
  if (version > 200) {
    io.exactLabel("lock aspect ratio =  ");
    io.value(lockAspectRatio);
    io.lineEnd();
  } else {
    lockAspectRatio = true;
  }
  if (version > 202) {
    io("src width =  ", srcWidth);
    io("src height = ", srcHeight);
  }
  if (version > 201) io("crop only =          ", cropOnly);
  endComment(io);
}

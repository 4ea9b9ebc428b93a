#include "pipeline/pos_cor_cnv.h"

#include "image/byte_image.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/graph_outline.h"
#include "pipeline/no_face.h"
#include "pipeline/record_image.h"

KBS_CLASS(kpi_PosCorCnv, kpi_Module);

void kpi_PosCorCnv::inProcess() {
  if (kpi_hasNoFace(record_, inSpatialGraphId)) return;
  // The inputs are held, since an output may take the place of one.
  const krt_TmplPtr<kim_Image> image = &record_.item<kim_Image>(inImageId);
  const krt_TmplPtr<kim_ImageInfo> info = &record_.item<kim_ImageInfo>(inImageInfoId);
  const krt_TmplPtr<kgp_SpatialGraph> graph = &record_.item<kgp_SpatialGraph>(inSpatialGraphId);
  for (const kpi_ObjectId id : {outImageId, outImageInfoId, outSpatialGraphId})
    krt_require(id != kpi_UNUSED);
  krt_require(outImageId != outImageInfoId && outImageId != outSpatialGraphId &&
              outImageInfoId != outSpatialGraphId);
  const bool inPlace = record_.findObject(outImageId) == image.get();
  auto& outImage = record_.make<kim_ByteImage>(outImageId, image.get());
  auto& outInfo = record_.make<kim_ImageInfo>(outImageInfoId) = *info;
  auto& outGraph = record_.make<kgp_SpatialGraph>(outSpatialGraphId) = *graph;

  const kts_Float3DVec centre = graph->center(kgp_ALL_NODES);
  const kts_Int2DVec pivot = kts_Int2DVec().setRounded(kts_Float2DVec(centre), kts_ROUND_NEAREST);
  const kts_IntRect picture(0, 0, image->width(), image->height());
  const float roll = graph->rollAngle();
  const bool turns = std::fabs(roll) >= 1e-20f && picture.inside(pivot.x, pivot.y);
  if (turns) {
    outImage.rotate(*image, roll, pivot);
    outGraph.rotateAroundCenter(-roll, {float(pivot.x), float(pivot.y), centre.z}, outGraph,
                                kgp_ALL_NODES);
  } else {
    outImage.assign(*image);
  }
  if (turns || !inPlace) kpi_dropOldColours(record_, outImage);
  // The pose item describes the main graph as it was.
  if (outSpatialGraphId == kpi_MAIN_SPATIAL_GRAPH &&
      (turns || inSpatialGraphId != outSpatialGraphId))
    record_.items().remove(kpi_POSE_INFO);
  kpi_setOutline(outInfo, outGraph);
  outInfo.principalMatrix = outGraph.principalMat;
}

void kpi_PosCorCnv::fields(kbs_FieldIo& io) {
  io.valueVersion(200);
  io("in image id =           ", inImageId, kpi_objectIdNames);
  io("in image info id =      ", inImageInfoId, kpi_objectIdNames);
  io("in spatial graph id =   ", inSpatialGraphId, kpi_objectIdNames);
  io("out image id =          ", outImageId, kpi_objectIdNames);
  io("out image info id =     ", outImageInfoId, kpi_objectIdNames);
  io("out spatial graph id =  ", outSpatialGraphId, kpi_objectIdNames);
  endComment(io);
}

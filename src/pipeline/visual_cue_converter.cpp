#include "pipeline/visual_cue_converter.h"

#include "cue/cue_collection.h"
#include "cue/cue_image.h"
#include "cue/id_cue.h"
#include "cue/trafo.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/visible_face.h"

KBS_CLASS(kpi_VisualCueCnv, kpi_Module);

kpi_VisualCueCnv::kpi_VisualCueCnv() = default;
kpi_VisualCueCnv::~kpi_VisualCueCnv() = default;

kpi_VisualCueCnv& kpi_VisualCueCnv::operator=(const kpi_VisualCueCnv& other) {
  kpi_Module::operator=(other);
  trafoRef = other.trafoRef;
  outCueRef = other.outCueRef;
  idCue_ = nullptr;
  return *this;
}

void kpi_VisualCueCnv::inProcess() {
  if (!kpi_hasVisibleFace(record_)) return kpi_leaveFaceOut(record_);
  auto& trafo = trafoRef.as<kvc_Trafo>();
  const kbs_ClassId& imageClass = trafo.cueImageClass();
  if (!cueImage_ || cueImage_->classId().id != imageClass.id) {
    cueImage_ = kvc_CueImage::create(imageClass);
    idCue_ = nullptr;
  }
  if (!idCue_) {
    cue_ = kvc_Cue::create(cueImage_->collectionClass());
    idCue_ = krt_new<kvc_IdCue>();
    idCue_->cue.object = outCueRef ? outCueRef.object : cue_->clone();
  }
  const auto& image = record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  const auto& graph = record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  trafo.transform(image, *cueImage_);
  cueImage_->cues(graph.cluster2D(kgp_ALL_NODES), kbs_as<kvc_CueCollection>(*cue_));
  idCue_->cue.object->copy(*cue_);
  idCue_->id = record_.imageId();
  record_.make<kvc_IdCue>(kpi_MAIN_VISUAL_CUE).copy(*idCue_);
}

void kpi_VisualCueCnv::fields(kbs_FieldIo& io) {
  const int32_t version = io.version(102);
  if (io.reading()) idCue_ = nullptr;  // it shares the cue that is replaced
  io("trafo ref = ", trafoRef);
  if (version >= 102) {
    io("out cue ref = ", outCueRef);
  } else if (version == 101) {
    kbs_String className;
    io("out cue name =", className);
    outCueRef.create(kbs_classByName(className.c_str()));
  }
}

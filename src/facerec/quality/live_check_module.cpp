#include "facerec/quality/live_check_module.h"

#include <span>

#include "gabor/jet_magnitudes.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/no_face.h"

KBS_CLASS(qfr_LiveCheckModule, kpi_Module);

namespace {

// The sample variance, summed over the components. There are at least two vectors.
float spreadOf(std::span<const kts_FloatVec> vectors) {
  kts_FloatVec mean(vectors[0].size());
  for (const kts_FloatVec& vector : vectors) {
    krt_require(vector.size() == mean.size());
    mean += vector;
  }
  for (float& component : mean) component /= float(vectors.size());

  float sum = 0;
  for (const kts_FloatVec& vector : vectors) {
    float squaredDistance = 0;
    for (int32_t i = 0; i < mean.size(); ++i)
      squaredDistance += (vector[i] - mean[i]) * (vector[i] - mean[i]);
    sum += squaredDistance;
  }
  return sum / float(vectors.size() - 1);
}

}  // namespace

void qfr_LiveCheckModule::extractFeatures() {
  const auto& image = record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  const auto& graph = record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  qfr_NormalisedFace& face = work_->face;
  face.frame = refGraph.as<kgp_SpatialGraph>();
  qfr_scaleFrame(face.frame, scaleFactor);
  face.transferLandmarks(image, graph, workWidth, workWidth);
  if (histEqualization) face.equalize();

  work_->jetImage.setImage(face.image, gaborParam);
  work_->jetImage.cues(face.frame.cluster2D(kgp_ALL_NODES), work_->jets);
  kgc_magnitudes(work_->jets, work_->features);
  work_->features.normalize();
}

float qfr_LiveCheckModule::analyze(const kbs_ObjectSet& analyzer) {
  krt_require(bufSize >= 2);
  const auto slot = size_t(work_->frameCount % bufSize);
  for (int32_t id = 0; id < 2; ++id) {
    std::vector<kts_FloatVec>& ring = work_->rings[size_t(id)];
    // The rings grow with the frames, so a wrong size in a model allocates nothing.
    ring.resize(size_t(std::min<int64_t>(work_->frameCount + 1, bufSize)));
    analyzer.elementAs<kts_VectorMap>(id).map(work_->features, ring[slot]);
  }
  if (work_->frameCount < bufSize - 1) return 0;
  const float excess = spreadOf(work_->rings[0]) - spreadOf(work_->rings[1]);
  return float(1 / (std::exp(double(-excess * fermiFactor)) + 1));
}

void qfr_LiveCheckModule::inProcess() {
  if (kpi_hasNoFace(record_)) return;
  extractFeatures();
  const auto* analyzer = analyzerRef.asOptional<kbs_ObjectSet>();
  record_.setConfidence(analyzer ? analyze(*analyzer) : 0);
  ++work_->frameCount;
}

void qfr_LiveCheckModule::resolveRefs() {
  refGraph.resolveRefs();
  analyzerRef.resolveRefs();
}

bool qfr_LiveCheckModule::canExecute(const krt_String& command) const { return command == "reset"; }

std::intptr_t qfr_LiveCheckModule::execute(const krt_String& command, const void*) {
  krt_require(canExecute(command));
  reset();
  return 0;
}

krt_TmplPtr<kbs_Object> qfr_LiveCheckModule::executeWithObjects(const krt_String& command,
                                                                kbs_ObjectList&) {
  execute(command, nullptr);
  return nullptr;
}

void qfr_LiveCheckModule::fields(kbs_FieldIo& io) {
  if (io.reading()) reset();
  const int32_t version = io.bareVersion(101);
  io("ref graph =         ", refGraph);
  io("scale factor =      ", scaleFactor);
  io("work width =        ", workWidth);
  io("hist equalization = ", histEqualization);
  io("gabor param =       ", gaborParam);
  io("analyzer ref = ", analyzerRef);
  io("buf size = ", bufSize);
  if (version > 100) io("fermi factor = ", fermiFactor);
}

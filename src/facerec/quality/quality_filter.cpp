#include "facerec/quality/quality_filter.h"

#include "kernel/runtime/object_class.h"
#include "pipeline/no_face.h"

KBS_CLASS(qfr_QualityFilter, kpi_Module);

void qfr_QualityFilter::prepare() {
  if (work_->prepared && work_->bands.side() == workWidth) return;
  work_->bands.prepare(workWidth, lowFrequencyBand, middleFrequencyBand, highFrequencyBand);
  work_->prepared = true;
}

void qfr_QualityFilter::measureContrast() {
  const qfr_NormalisedFace& face = work_->face;
  qfr_LandmarkLevels levels;
  for (int32_t i = 0; i < std::min(face.frame.nodeCount(), featureNodeOnOff.size()); ++i)
    if (featureNodeOnOff[i] == 1) levels.add(face.image, face.frame.node(i).position);
  results_->featureMean = levels.mean();
  results_->featureVariance = levels.variance() / float(rangeBits() * rangeBits());
}

void qfr_QualityFilter::measureSaturation(const kts_FloatPolygon& hull) {
  const kim_ByteImage& image = work_->face.image;
  int32_t count = 0;
  qfr_forPixelsInside(hull, qfr_areaOf(image),
                      [&](int32_t x, int32_t y) { count += image(x, y) >= saturationLevel(); });
  results_->saturatedPixelCount = count;
  results_->saturated = count > saturationAreaThreshold && maxGrey() > saturationIntensityThreshold;
}

void qfr_QualityFilter::flagSaturatedNodes(const kim_ByteImage& image,
                                           const kgp_SpatialGraph& graph) {
  kbs_IntArr& flags = results_->nodeOkFlags;
  flags.setSize(work_->face.frame.nodeCount());
  flags.fill(1);
  if (!saturated()) return;
  for (int32_t i = 0; i < std::min(flags.size(), graph.nodeCount()); ++i) {
    qfr_LandmarkLevels levels;
    levels.add(image, graph.node(i).position);
    flags[i] = !levels.exceeds(saturationLevel());
  }
}

void qfr_QualityFilter::maskSaturatedPixels(const kim_ByteImage& image,
                                            const kts_FloatPolygon& hull) {
  kim_ByteImage& mask = results_->saturationMask;
  mask.setSize(image.width(), image.height());
  mask.fill(1);
  if (!saturated()) return;
  // The landmarks alone bound a face that has no box.
  const auto* box = record_.find<kts_FloatRect>(kpi_FACADE_BOUNDING_BOX);
  qfr_forPixelsInside(hull, box ? qfr_pixelsCovering(*box, 0, image) : qfr_areaOf(image),
                      [&](int32_t x, int32_t y) { mask(x, y) = image(x, y) <= saturationLevel(); });
}

void qfr_QualityFilter::inProcess() {
  if (kpi_hasNoFace(record_)) return;
  prepare();
  const auto& image = record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  const auto& graph = record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  const kts_FloatPolygon hullInImage = graph.boundingPolygon();
  results_->levels = qfr_GreyLevels::inside(hullInImage, image);

  qfr_NormalisedFace& face = work_->face;
  face.frame = refGraph.as<kgp_SpatialGraph>();
  qfr_scaleFrame(face.frame, scaleFactor);
  const kts_Float2DAlt toFrame = face.align(image, graph, workWidth, workWidth);
  const kts_FloatPolygon hullInFrame = face.frame.boundingPolygon();
  measureContrast();
  results_->frequencyRatio = work_->bands.ratio(face.image, hullInFrame);
  measureSaturation(hullInFrame);
  flagSaturatedNodes(image, graph);

  if (!outputFurtherInfo) return;
  results_->workGraph = face.frame;
  qfr_bendFrame(results_->workGraph, kgp_SpatialGraph(graph).transform2D(toFrame, kgp_ALL_NODES),
                work_->warp);
  maskSaturatedPixels(image, hullInImage);
}

void qfr_QualityFilter::fields(kbs_FieldIo& io) {
  if (io.reading()) reset();
  io.bareVersion(100);
  io("ref graph =\t\t\t\t", refGraph);
  io("scale factor =\t\t\t\t", scaleFactor);
  io("work width =\t\t\t\t", workWidth);
  io("low frequency band =\t\t", lowFrequencyBand);
  io("middle frequency band =\t", middleFrequencyBand);
  io("high frequency band =\t\t", highFrequencyBand);
  io("saturation range =\t\t\t", saturationRange);
  io("feature node on/off =\t\t", featureNodeOnOff);
  io("saturation intensity threshold = ", saturationIntensityThreshold);
  io("saturation area threshold = ", saturationAreaThreshold);
  io("output further info = ", outputFurtherInfo);
}

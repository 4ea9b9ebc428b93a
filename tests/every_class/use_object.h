// Puts an object to work on a small face, through whichever interface it has.
#pragma once

#include "bitfeature/landmark/local_detector.h"
#include "bitfeature/scan/detector.h"
#include "cue/cue.h"
#include "cue/pre_cue.h"
#include "detector/detector.h"
#include "detector/image_trafo.h"
#include "detector/local_detector.h"
#include "detector/pose_estimator.h"
#include "detector/tracker.h"
#include "every_class/use_relator.h"
#include "featurevector/creator/feature_vector_creator.h"
#include "featurevector/cuemodel/cue_models.h"
#include "featurevector/maps/image_projector.h"
#include "featurevector/maps/sim_normers.h"
#include "image/preprocess/image_vec_map.h"
#include "image/rgb_byte_image.h"
#include "patchfeature/feature/feature.h"
#include "patchfeature/scan/scan_detector.h"
#include "pipeline/module.h"
#include "pipeline/record_image.h"
#include "support/make_graph.h"
#include "tensor/scalar_map.h"

// The nodes lie within the 64 x 60 picture of smallFaceRecord. Node 9 has a depth of -5, so the
// graph is not flat.
inline kgp_SpatialGraph smallFaceLandmarks() {
  return makeGraph({{0, 22, 24}, {1, 42, 25}, {9, 32, 35, -5}, {45, 31, 46}});
}

// Blocks and noise in colour, so that detectors get past their first tests.
inline kpi_CommonDCR smallFaceRecord() {
  kim_RGBByteImage picture(64, 60);
  // A fixed seed gives the same picture in each run and each call, so a failure can be repeated.
  uint32_t noise = 1;
  for (int32_t y = 0; y < picture.height(); ++y) {
    for (int32_t x = 0; x < picture.width(); ++x) {
      // The product is meant to overflow: unsigned arithmetic wraps at 32 bits, which is well
      // defined.
      noise = noise * 1664525u + 1013904223u;
      // A block adds 0 or 150 and the top six bits of the noise add 0 to 63, so grey is at most
      // 213. With 40 more, red reaches 253 and still fits into a byte.
      const uint8_t grey = uint8_t((x / 9 + y / 7) % 2 * 150 + (noise >> 26));
      picture.row(y)[x] = {uint8_t(grey + 40), grey, uint8_t(grey / 2)};
    }
  }
  kpi_CommonDCR record;
  record.setImageCopy(picture);
  record.setImageId(1);
  // The landmarks go into the record too, because a module gets nothing but the record in
  // useOnPicture.
  record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH) = smallFaceLandmarks();
  return record;
}

template <class Detector>
void detectAndVerify(Detector& detector, const kim_ByteImage& grey) {
  kts_Float3DVecArr windows, verified;
  kbs_FloatArr activities;
  detector.detect(grey, windows, activities);
  // Leaves exactly one window whatever detect found: further ones are cut off, and if there was
  // none, one is added. So verify has work to do even on a picture without finds.
  windows.resize(1);
  detector.verify(grey, windows, verified, activities);
}

// The words are no more than the feature asks for, so that a sanitizer sees what it reads beyond.
inline void useBitFeature(const qbf_Feature& feature) {
  const std::vector<uint32_t> words(size_t(feature.columnsRead() + qbf_MAX_LANES), 0x12345678);
  // The two calls get different room. Starting qbf_MAX_LANES words in, activity has exactly
  // columnsRead() words up to the end of the vector; activities starts at the front and may read
  // qbf_MAX_LANES words more.
  float activity = feature.activity(words.data() + qbf_MAX_LANES);
  feature.activities({words.data(), 1}, &activity);
}

// The same holds for these pixels. Kinds that only judge integral images run in their detectors.
inline void usePatchFeature(const qpf_Feature& feature) {
  const qpf_Size extent = feature.extent();
  // An empty extent has no pixels to judge, and one that exceeds 64 pixels a side is passed over.
  if (extent.area() == 0 || !extent.fitsInto({64, 64})) return;
  std::vector<uint8_t> pixels(size_t(extent.area()));
  for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = uint8_t(i * 37);
  // The row stride equals the width, so the rows lie without gaps and the last pixel of the patch
  // is the last byte of the vector.
  feature.patchActivity(pixels.data(), extent.width);
}

// Two values, or 8 x 8 for the maps that take a vector for a picture.
inline kts_FloatVec inputOfMap(const kbs_Object& map) {
  // The size is chosen by class name, so a new map that expects a picture as a vector has to be
  // added here, or it gets two values.
  const std::string_view name = map.classId().name;
  kts_FloatVec x(name.ends_with("_Fd2AbsVecMap") || name == "qfh_RFScalarMap" ? 64 : 2);
  x.fill(0.5f);
  // One value differs from the rest, so a map that looks at the spread of its input does not meet
  // a constant vector.
  x[0] = 0.25f;
  return x;
}

// Tries one interface after the other and uses the first that fits, so the order counts for an
// object with several. An object that fits none is passed over without a failure.
inline void useOnPicture(kbs_Object& object) {
  const kpi_CommonDCR record = smallFaceRecord();
  // A reference into the record, which therefore has to live as long as the branches below use it.
  const auto& grey = record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  kgp_SpatialGraph graph = smallFaceLandmarks();
  if (auto* module = kbs_maybe<kpi_Module>(&object)) {
    module->in(record).out();
    // Asks again without new input, as a caller does who fetches further results of the same
    // picture.
    module->out();
    module->in(smallFaceRecord()).out();  // some modules keep state from picture to picture
  } else if (auto* bitDetector = kbs_maybe<qbf_Detector>(&object)) {
    detectAndVerify(*bitDetector, grey);
  } else if (auto* scanDetector = kbs_maybe<qpf_ScanDetector>(&object)) {
    detectAndVerify(*scanDetector, grey);
  } else if (auto* bitLandmarker = kbs_maybe<qbf_LocalDetector>(&object)) {
    // The same graph is input and output, so the landmarker must cope with overwriting the
    // landmarks it starts from.
    bitLandmarker->locate(grey, graph, graph);
  } else if (auto* detector = kbs_maybe<qde_Detector>(&object)) {
    // Detectors whose class name begins with qcf_ get the picture in colour, the others in grey.
    const bool inColour = std::string_view(object.classId().name).starts_with("qcf_");
    const krt_TmplPtr<kim_Image> image = kpi_recordImage(record.items(), inColour);
    qde_DetInfoArr found;
    // The graph is asked for only after a find, since found[0] does not exist otherwise.
    if (detector->detect(*image, {}, found) > 0)
      detector->graphOf(found[0], *image, graph, nullptr);
  } else if (auto* tracker = kbs_maybe<qde_Tracker>(&object)) {
    qde_TrackInfoArr tracks;
    // Three frames 0.1 apart, so that the second and third meet a tracker that has already seen a
    // picture.
    for (const double time : {0.0, 0.1, 0.2}) tracker->track(grey, time, tracks);
  } else if (auto* vectorCreator = kbs_maybe<qfr_FeatureVectorCreator>(&object)) {
    kts_FloatVec features;
    vectorCreator->create(grey, graph, features);
  } else if (auto* landmarker = kbs_maybe<qde_LocalDetector>(&object)) {
    landmarker->locate(grey, graph, graph);
  } else if (auto* estimator = kbs_maybe<qde_PoseEstimator>(&object)) {
    kts_Float3DMat rotation;
    estimator->estimate(grey, graph, rotation);
  } else if (auto* trafo = kbs_maybe<qde_ImageTrafo>(&object)) {
    kim_ByteImage patch;
    trafo->transform(grey, smallFaceLandmarks(), patch, &graph);
  } else if (auto* projector = kbs_maybe<qfs_ImageProjector>(&object)) {
    kts_FloatVec features;
    projector->project(grey, graph, features);
  } else if (auto* creator = kbs_maybe<kvc_PreCueCreator>(&object)) {
    creator->create(*kpi_recordImage(record.items(), true), graph, 1);
  } else if (auto* preCue = kbs_maybe<kvc_PreCue>(&object)) {
    kim_RGBByteImage picture;
    preCue->image(picture);
    preCue->graph(graph);
  }
}

// The entry point for an object of unknown class. Small interfaces are tried first, and what fits
// none of them goes to useOnPicture. The vector is made for each object, even if its branch has no
// use for it; where there is a kts_VectorMap, it is mapped onto itself.
inline void useObject(kbs_Object& object) {
  kts_FloatVec x = inputOfMap(object);
  if (auto* map = kbs_maybe<kts_VectorMap>(&object))
    map->map(x, x);
  else if (auto* scalarMap = kbs_maybe<kts_ScalarMap>(&object))
    scalarMap->map(x);
  else if (auto* scalarOperator = kbs_maybe<kts_ScalarOperator>(&object))
    scalarOperator->map(x[0]);
  else if (auto* normer = kbs_maybe<qfs_SimNormer>(&object))
    normer->normalize(x);
  else if (auto* imageMap = kbs_maybe<kim_ImageVecMap>(&object))
    imageMap->map(stripes(32, 32), x);
  else if (auto* cue = kbs_maybe<kvc_Cue>(&object))
    useCue(*cue);
  else if (auto* relator = kbs_maybe<kvc_Relator>(&object))
    useRelator(*relator);
  else if (auto* arrRelator = kbs_maybe<kvc_ArrRelator>(&object))
    useArrRelator(*arrRelator);
  else if (auto* cueModel = kbs_maybe<qfv_CueModel>(&object))
    qfv_cueGraph(*cueModel);
  else if (auto* bitFeature = kbs_maybe<qbf_Feature>(&object))
    useBitFeature(*bitFeature);
  else if (auto* patchFeature = kbs_maybe<qpf_Feature>(&object))
    usePatchFeature(*patchFeature);
  else
    useOnPicture(object);
}

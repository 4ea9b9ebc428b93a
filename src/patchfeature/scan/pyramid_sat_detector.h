// Finds faces at several head poses. Its feature is one classifier for each family of poses, and a
// family that asks for it gets a mirrored copy for the other side of the face.
//
// After reading or copying: prepareFeatures, then collectPoseGraphs for every pose. For each
// picture: setRollRange, then setPoseRange and detectPose for every pose.
#pragma once

#include "patchfeature/scan/sat_search.h"

class kbs_ObjectList;
class qpf_SatDetector;

class qpf_PyramidSatDetector : public kbs_ObjectImpl<qpf_PyramidSatDetector, kbs_Object> {
 public:
  qpf_SatDetectorSettings settings;

  kbs_Object& copy(const kbs_Object& other) override;        // also from a qpf_SatDetector
  void assignFromSatDetector(const qpf_SatDetector& other);  // keeps the range of scales

  int32_t patchWidth() const { return settings.windowWidth(); }
  int32_t patchHeight() const { return settings.windowHeight(); }
  const kgp_SpatialGraph* refGraph() const;  // null without one

  // The poses are the stored features, followed by the mirrored copies. A copy of the detector has
  // none until they are prepared. An index beyond them is fatal.
  void prepareFeatures();
  int32_t poseCount() const { return search_.features.size(); }
  // The pose's own graph, or else for pose 0 the detector's. Fatal otherwise.
  const kgp_SpatialGraph& poseRefGraph(int32_t pose) const;
  // Appends the graphs of a qpf_PoseFeature. The gdx of its detections will be places in that list.
  void collectPoseGraphs(int32_t pose, kbs_ObjectList& graphs);

  // False, and upright faces only, when the feature has no roll steps.
  bool setRollRange(float start, float width);
  // The size of the faces to look for, as the distance of the two reference nodes in pixels.
  void setRange(float minDistance, float maxDistance);
  // The same by the nodes of a qpf_PoseFeature, whose hit limit is taken over too. A largest
  // distance that is not above 0 leaves the default limit.
  void setPoseRange(int32_t pose, float minDistance, float maxDistance);

  // Both take only grey pictures, and return the size of `out`. Without a detection it holds the
  // strongest window with a negative activity. The first serves all features but qpf_PoseFeature
  // and reports the pose as gdx; the second serves only those.
  int32_t detect(const kim_Image& image, const kts_IntRect& region, qde_DetInfoArr& out);
  int32_t detectPose(int32_t pose, const kim_Image& image, const kts_IntRect& region,
                     qde_DetInfoArr& out);

  void resolveRefs() override { prepare(); }
  void releaseBuffers() override { search_.releaseBuffers(); }
  void fields(kbs_FieldIo& io);

 private:
  void prepare();

  qpf_SatSearch search_;
};

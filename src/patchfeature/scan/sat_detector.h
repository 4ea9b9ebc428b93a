// A face detector that tries patch features on every window of an integral image, scale by scale.
// The gdx of a detection is the index of its feature in the collection.
#pragma once

#include "detector/detector.h"
#include "patchfeature/scan/sat_search.h"

class qpf_SatDetector : public kbs_ObjectImpl<qpf_SatDetector, qde_Detector> {
 public:
  qpf_SatDetectorSettings settings;

  int32_t patchWidth() const override { return settings.windowWidth(); }
  int32_t patchHeight() const override { return settings.windowHeight(); }
  const kgp_SpatialGraph& refGraph() const override;  // fatal without one
  const kgp_SpatialGraph& refGraph(int32_t gdx) const override;

  void setRange(float minDistance, float maxDistance) override;
  bool setRollRange(float start, float width) override;

  // Without a picture no landmarks are placed: face finders put refGraph(gdx) there themselves.
  using qde_Detector::graphOf;
  bool graphOf(const qde_DetInfo& info, const kim_Image& image, kgp_SpatialGraph& graph,
               float* conf) override;

  // The reference to the feature of such a detector; null for any other object.
  static const kbs_ObjectRef* featureOf(const kbs_Object* object);

  void resolveRefs() override { prepare(); }
  void releaseBuffers() override { search_.releaseBuffers(); }
  void fields(kbs_FieldIo& io);

 protected:
  int32_t detectInGrey(const kim_ByteImage& image, const kts_IntRect& region,
                       qde_DetInfoArr& out) override;

 private:
  void prepare();

  qpf_SatSearch search_;
};

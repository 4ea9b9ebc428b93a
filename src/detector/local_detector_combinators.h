// Landmark detectors that are made of others. Their reference pose is the mean of their members'.
#pragma once

#include "detector/local_detector.h"
#include "kernel/basic/object_list.h"

// Each member starts from the landmarks of the one before. The confidence is the mean of theirs.
class qde_LocalDetectorSequence
    : public kbs_ObjectImpl<qde_LocalDetectorSequence, qde_LocalDetector> {
 public:
  kbs_ObjectList sequence;

  kts_Float2DVec refPose() const override;
  void fields(kbs_FieldIo& io);

 protected:
  float locateInImage(const kim_Image& image, const kgp_SpatialGraph& start,
                      kgp_SpatialGraph& result) override;
};

// All members start from the same landmarks. A negative confidence becomes 0 and leaves them alone.
class qde_LocalDetectorPrlArr : public kbs_ObjectImpl<qde_LocalDetectorPrlArr, qde_LocalDetector> {
 public:
  kbs_ObjectRef arr;  // a collection with at least one member
  // "max conf" or empty: the graph of the most confident member.
  // "append nodes": the nodes of all members, one after another. Members that found nothing leave
  // out those whose ids another one found.
  // "fuse graphs": for each id the mean of the confident members' nodes, weighted by confidence.
  // Without a member above 0 the landmarks stay.
  kbs_String fusionMethod;

  kts_Float2DVec refPose() const override;
  void clear() override { arr.clear(); }
  void fields(kbs_FieldIo& io);

 protected:
  float locateInImage(const kim_Image& image, const kgp_SpatialGraph& start,
                      kgp_SpatialGraph& result) override;
};

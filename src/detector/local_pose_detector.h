// Runs a landmark detector only on faces whose pose is near the one that it was trained for. Other
// faces keep their landmarks and get the confidence 0.
#pragma once

#include "detector/local_detector.h"
#include "detector/node_pairing.h"
#include "kernel/basic/int_assoc.h"
#include "kernel/basic/object_ref.h"

class qde_LocalPoseDetector : public kbs_ObjectImpl<qde_LocalPoseDetector, qde_LocalDetector> {
 public:
  kbs_ObjectRef detector;
  // A kbs_IntArr of the pairs of ids that a mirror exchanges. A file may give the nodes' names.
  kbs_ObjectRef nodeIdMap;
  // Also serves faces that look to the other side. This needs three landmarks that don't lie in a
  // line: exchanging the ids of fewer turns the face upside down instead of mirroring it.
  bool enforcePanSymmetry = false;
  float tiltDev = 0;  // the largest differences allowed, in degrees
  float panDev = 0;

  kts_Float2DVec refPose() const override;

  // The pairs of ids whose names differ only in "Left" and "Right".
  static kbs_IntArr idPairsFromNames(const kbs_IntAssoc& names) {
    return qde_pairLeftRightNodes(names);
  }

  void fields(kbs_FieldIo& io);

 protected:
  float locateInImage(const kim_Image& image, const kgp_SpatialGraph& start,
                      kgp_SpatialGraph& result) override;

 private:
  void swapSides(kgp_SpatialGraph& graph) const;
};

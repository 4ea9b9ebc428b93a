// The classifier of one family of head poses, such as frontal faces or those turned to one side, at
// every roll that is asked for.
#pragma once

#include <vector>

#include "graph/spatial_graph.h"
#include "patchfeature/scan/pyramid_sat_feature.h"
#include "patchfeature/scan/roll_bins.h"

class qpf_PoseFeature : public kbs_ObjectImpl<qpf_PoseFeature, qpf_Feature> {
 public:
  kbs_ObjectList pyramidFeatureList;  // n of qpf_PyramidSatFeature, for the rolls k * 90 / n
  kbs_ObjectRef rollEstimator;        // optional

  // The rest is for the detector. Two nodes of this graph tell the size of a face in the patch.
  int32_t refId1 = 0;
  int32_t refId2 = 1;
  kgp_SpatialGraph distanceGraph;
  int32_t hitLimit = 3;              // the windows that a detection needs
  bool mirrorX = false;              // a mirrored copy of the family is to be added
  float refDistanceScaleFactor = 1;  // of the smallest size that is asked for

  int32_t patchWidth() const override;
  int32_t patchHeight() const override;
  bool hasRollSteps() const override { return pyramidFeatureList.size() > 0; }
  void mirrorLeftRight() override;  // also clears mirrorX

  // Replaces `out` by the detections of the scanner's current scale, merged where their poses are
  // equal, and `best` by any window that is stronger.
  void scan(const qpf_SatScanner& scanner, float rollStart, float rollWidth, float overlapThreshold,
            float contrastThreshold, qde_DetInfoArr& out, qde_DetInfo& best);
  // These do the same as for a pyramid feature, for each of them. Fatal when there is none.
  void collectGraphs(kbs_ObjectList& graphs);
  void compactFeatures();

  void fields(kbs_FieldIo& io);

 private:
  struct Work {
    bool prepared = false;
    // One for each roll in the range: a stored feature, or a turned copy of it.
    std::vector<krt_TmplPtr<qpf_PyramidSatFeature>> variants;
  };

  std::vector<qpf_PyramidSatFeature*> pyramidFeatures();
  void prepare();

  qpf_RollRange rollRange_;
  kbs_Scratch<Work> work_;
};

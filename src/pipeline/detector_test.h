// Runs a face finder over pictures with known faces and fails when it errs too often. The finder
// hands out one face with each `out`, then a record that isn't approved.
#pragma once

#include "kernel/basic/object_list.h"
#include "kernel/basic/test.h"

class kgp_SpatialGraph;

class kpi_DetectorTest : public kbs_ObjectImpl<kpi_DetectorTest, kbs_Test> {
 public:
  kbs_ObjectRef module;
  float minDistance = 0;  // settings for the finder
  float maxDistance = 0;
  float maxRoll = 0;
  // A kbs_ObjectList with a kbs_ObjectSet for each picture: its file name under 0, and under 9 a
  // list of its faces, each a set with the landmark graph under 2.
  kbs_ObjectRef groundTruth;
  float graphSimThreshold = 0;  // from here on a found face is a known one
  float maxFpr = 0;             // false faces for each million pixels
  float maxFnr = 0;             // share of the known faces that were missed

  void run() override;
  void fields(kbs_FieldIo& io);
};

// The last of the known faces that are most like the graph, or -1 when none is like enough.
int32_t kpi_bestGraphMatch(const kgp_SpatialGraph& graph, const kbs_ObjectList& faces,
                           float minSimilarity);

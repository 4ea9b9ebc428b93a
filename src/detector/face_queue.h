// Finders and trackers look at a picture once and then hand out one face for each `out`. The queue
// remembers whose turn it is, and the items that the record had when the picture came in, so that
// each face starts from those. What happens when it is empty is up to the module.
#pragma once

#include "detector/det_info.h"
#include "graph/spatial_graph.h"
#include "pipeline/common_dcr.h"

class qde_FaceQueue {
 public:
  // Shares the record's items; call it before the search. The queue is empty afterwards. Ask for
  // the picture after the call: the record may get a copy in place of one that earlier faces show.
  void takeSnapshot(kpi_CommonDCR& record);
  kbs_ObjectSet& snapshot() { return snapshot_; }

  // The indices of the faces in the module's own list, in the order of handing out.
  void start(const kbs_IntArr& order);
  void startInOrder(int32_t count);
  // When even the strongest has an activity below 0, it is the only one.
  void startStrongestFirst(const qde_DetInfoArr& detections);
  void startStrongestFirst(const kbs_FloatArr& activities);
  void clear() { startInOrder(0); }  // forgets the faces; the snapshot stays

  const kbs_IntArr& order() const { return order_; }
  bool isEmpty() const { return next_ >= order_.size(); }
  int32_t next() { return order_[next_++]; }  // the queue must not be empty

  // Gives the record the items of the snapshot back (while more faces follow, copies of those that
  // modules may write over) and writes the face: the box, the graph as the main one and as the
  // application's, the confidence (activity + 1) / 2. It approves the record when the activity is
  // above 0. A pose is removed, so write the face's own one afterwards. With the last face the
  // snapshot is given up.
  void writeFace(kpi_CommonDCR& record, const kgp_SpatialGraph& graph, const kts_FloatRect& box,
                 float activity);

 private:
  kbs_ObjectSet snapshot_;
  kbs_IntArr order_;
  int32_t next_ = 0;
};

// Makes tilt, pan and roll the record's pose item, and returns that for modules that append to it.
kbs_FloatArr& qde_writePose(kpi_CommonDCR& record, const kts_Float3DVec& angles);

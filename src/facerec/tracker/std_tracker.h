// Follows one face, the strongest, under the id 0. The flow moves it from frame to frame, the
// revisor corrects it at short intervals, and the detector verifies it at longer ones and searches
// whenever it is lost.
#pragma once

#include "facerec/tracker/detecting_tracker.h"

class qtr_StdTracker : public kbs_ObjectImpl<qtr_StdTracker, qtr_DetectingTracker> {
 public:
  // Each may be empty.
  kbs_ObjectRef revisor;  // a qtr_Revisor
  kbs_ObjectRef flow;     // a qtr_Flow
  kbs_ObjectRef filter;   // a qtr_Filter
  // Chosen by the smoothness. A revised or detected graph is taken when it is less similar to the
  // tracked one, a filtered graph when it is more similar.
  qtr_Range graphSimThr;
  qtr_Range revisionInterval;  // seconds; chosen by the quality

  void reset() override;
  bool setSmoothness(float value) override;

  void fields(kbs_FieldIo& io);

 protected:
  int32_t trackFrame(const kim_Image& image, double frameTime, qde_TrackInfoArr& out) override;

 private:
  bool isTracking() const { return face_->conf > 0; }
  bool differsFrom(const kgp_SpatialGraph& candidate) const;
  bool follow(const kim_Image& image);
  void revise(const kim_Image& image, kgp_SpatialGraph& candidate);
  float detect(const kim_Image& image, kgp_SpatialGraph& graph);
  void redetect(const kim_Image& image, kgp_SpatialGraph& candidate);
  void resetFilter();
  void passSmoothnessOn();

  struct Face {
    kgp_SpatialGraph graph;  // stays when the face is lost: the next revision starts there
    float conf = -1;
    double revisionTime = qtr_LONG_AGO;
  };
  kbs_OwnState<Face> face_;
};

// One face that a qtr_MultiTracker follows. Times are in seconds.
#pragma once

#include "detector/detector.h"
#include "detector/tracker.h"
#include "facerec/tracker/range.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"

// Every operation is fatal by default.
class qtr_Track : public kbs_ObjectImpl<qtr_Track, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other track

  virtual const kgp_SpatialGraph& graph() const;
  virtual float conf() const;  // above 0 while the face is followed
  virtual int32_t id() const;
  virtual qde_TrackInfo trackInfo() const;
  virtual void setQuality(float value);
  virtual void setSmoothness(float value);

  // The detector is borrowed for as long as the track is used.
  virtual void start(qde_Detector* detector, const kim_Image& image, const kgp_SpatialGraph& graph,
                     float conf, double time, int32_t id);
  virtual float update(const kim_Image& image, double time);  // returns the new confidence
  // Offers the track a detection of its face.
  virtual void merge(const kim_Image& image, const kgp_SpatialGraph& graph, float conf,
                     double time);
};

// Follows its face with a flow, and revises it at intervals and while it is lost. The confidence
// is that of the last detection or revision times that of the flow.
class qtr_StdTrack : public kbs_ObjectImpl<qtr_StdTrack, qtr_Track> {
 public:
  kbs_ObjectRef revisor;  // a qtr_Revisor
  kbs_ObjectRef flow;     // a qtr_Flow
  kbs_ObjectRef filter;   // a qtr_Filter, or empty
  // Chosen by the smoothness. A revised or detected graph is taken when it is less similar to the
  // track's, a filtered one when it is more similar.
  qtr_Range graphSimThr;
  qtr_Range revisionInterval;  // chosen by the quality
  float quality = 0.5f;
  float smoothness = 0.1f;

  const kgp_SpatialGraph& graph() const override { return state_->face.graph; }
  float conf() const override { return state_->face.conf; }
  int32_t id() const override { return state_->face.id; }
  qde_TrackInfo trackInfo() const override { return state_->face; }
  void setQuality(float value) override { quality = value; }
  void setSmoothness(float value) override;

  void start(qde_Detector* detector, const kim_Image& image, const kgp_SpatialGraph& graph,
             float conf, double time, int32_t id) override;
  float update(const kim_Image& image, double time) override;  // fatal before `start`
  void merge(const kim_Image& image, const kgp_SpatialGraph& graph, float conf,
             double time) override;

  void fields(kbs_FieldIo& io);

 private:
  bool differsFrom(const kgp_SpatialGraph& candidate) const;
  void moveTo(const kim_Image& image, const kgp_SpatialGraph& graph);
  void confirm(float conf, double time);
  void revise(const kim_Image& image, double time);

  struct State {
    bool started = false;
    qde_TrackInfo face;
    float confirmedConf = 0;  // by the last detection or revision
    double confirmedTime = 0;
  };
  kbs_Scratch<State> state_;
};

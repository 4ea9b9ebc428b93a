// The interface of every tracker. It follows faces from frame to frame of a video.
#pragma once

#include "graph/spatial_graph.h"
#include "image/image.h"

class qde_TrackInfo : public kbs_ObjectImpl<qde_TrackInfo, kbs_Object> {
 public:
  kgp_SpatialGraph graph;  // its principal matrix is the head's rotation (qde_PAN_FIRST)
  int32_t id = 0;          // stays the same while the face is followed
  float conf = 0;          // above 0 for a face

  void fields(kbs_FieldIo& io);
};

class qde_TrackInfoArr : public kbs_ObjectImpl<qde_TrackInfoArr, kbs_Object>,
                         public krt_TmplArr<qde_TrackInfo> {
 public:
  void clear() override { clearArr(); }
  void fields(kbs_FieldIo& io);
};

class qde_Tracker : public kbs_ObjectImpl<qde_Tracker, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other tracker

  virtual void reset() = 0;  // forgets all tracks
  // Replaces the list by the faces of this frame and returns their number. The time is in seconds,
  // or -1 when it is unknown.
  virtual int32_t track(const kim_Image& image, double time, qde_TrackInfoArr& out) = 0;

  // These answer false, as their defaults do, when the tracker has no such setting. The ranges are
  // those of qde_Detector.
  virtual bool setRegion(const kts_IntRect& /*region*/) { return false; }
  virtual bool setRange(float /*minDistance*/, float /*maxDistance*/) { return false; }
  virtual bool setRollRange(float /*start*/, float /*width*/) { return false; }
  virtual bool setPanRange(float /*start*/, float /*width*/) { return false; }
  virtual bool setTiltRange(float /*start*/, float /*width*/) { return false; }
  virtual bool setSensitivity(float /*value*/) { return false; }
  virtual bool setSmoothness(float /*value*/) { return false; }
  virtual bool setQuality(float /*value*/) { return false; }
};

// Follows any number of faces, each with a track of its own. The detector runs at intervals and
// whenever a track is lost; what it finds confirms tracks or starts new ones, whose ids count up
// from 0. A track without confidence, such as that of hidden eyes, is not listed but may recover.
//
// While there is no track, `track` returns 0 but lists the detector's guesses under the id -1.
#pragma once

#include <vector>

#include "facerec/tracker/detecting_tracker.h"
#include "facerec/tracker/track.h"

class qtr_MultiTracker : public kbs_ObjectImpl<qtr_MultiTracker, qtr_DetectingTracker> {
 public:
  kbs_ObjectRef prototype;        // a qtr_Track, cloned for each new face
  float matchGraphSimThr = 0;     // a detection at least so similar to a track belongs to it
  float identityGraphSimThr = 0;  // of two tracks more similar than this, the younger one ends
  // A qde_BoxParam, or empty. A detector that can leaves these boxes around the tracked faces out;
  // tracks then don't need its confirmation.
  kbs_ObjectRef blindRegion;

  void reset() override;
  // These two reach the tracks that start from now on.
  bool setSmoothness(float value) override;
  bool setQuality(float value) override;

  void fields(kbs_FieldIo& io);

 protected:
  int32_t trackFrame(const kim_Image& image, double frameTime, qde_TrackInfoArr& out) override;

 private:
  struct LiveTrack {
    krt_TmplPtr<qde_Detector> borrowed;  // outlives the reading of another model
    krt_TmplPtr<qtr_Track> track;
    bool matched = false;  // by the detection at hand
  };
  struct Tracks {
    std::vector<LiveTrack> live;  // oldest first
    int32_t nextId = 0;
  };

  bool updateTracks(const kim_Image& image, double time);
  bool hideTrackedFaces();
  void describe(const qde_DetInfoArr& detections, const kim_Image& image,
                qde_TrackInfoArr& faces) const;
  std::vector<bool> mergeIntoTracks(const qde_TrackInfoArr& faces, const kim_Image& image,
                                    double time);
  void startTrack(const qde_TrackInfo& face, const kim_Image& image, double time);
  void detectFaces(const kim_Image& image, double time);
  void dropDuplicates();

  kbs_OwnState<Tracks> tracks_;
};

// 1 for graphs in the same place, and 1/2 when their nodes are as far apart as those of the smaller
// graph are from its centre. Nodes are paired by index, or by id when their numbers differ.
float qtr_graphShapeSimilarity(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB);

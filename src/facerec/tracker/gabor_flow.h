// Follows a face by the phases of Gabor jets, inside a square window that moves along with it. The
// confidence is the mean similarity of the jets to those of the first frame, plus an offset.
#pragma once

#include "detector/ref_distance.h"
#include "facerec/tracker/flow.h"
#include "gabor/on_demand_jet_image.h"
#include "image/byte_image.h"
#include "kernel/basic/own_state.h"

class qtr_GaborFlow : public kbs_ObjectImpl<qtr_GaborFlow, qtr_Flow> {
 public:
  kgc_GaborParam gaborParam;
  kbs_ObjectRef refGraph;
  // Lengths and positions are pixels of the window.
  qde_RefDistance refDistance;
  int32_t workWidth = 0;       // 1 to 2048
  int32_t yOffs = 0;           // how far the face's centre lies below the window's
  kge_Cluster2D initCluster;   // where the jets are taken
  int32_t dispIterations = 0;  // displacement estimates per point and frame, at most 1000
  float simThr = 0;            // a point that is less similar just moves with the others
  float confOffset = 0;
  kts_AltType trackType = kts_RIGID;  // how the window may move

  // Images are grey, or a kim_SegmLCByteImage. Without `init`, `track` returns 0 and leaves `out`.
  void init(const kim_Image& image, const kgp_SpatialGraph& graph) override;
  float track(const kim_Image& image, kgp_SpatialGraph& out) override;

  void fields(kbs_FieldIo& io);

 private:
  kgp_SpatialGraph referenceInWindow(const kts_Float3DMat& pose) const;
  void lookAt(const kim_Image& image);
  float followPoint(int32_t index, kts_Float2DVec& point) const;
  void followPoints();
  float similarityToStart() const;
  void realignWindow();

  struct State {
    bool started = false;
    kgp_SpatialGraph startGraph;
    kts_Float2DAlt startToWindow;  // from the first frame
    kts_Float2DAlt toWindow;       // from the current one
    kge_Cluster2D points;
    kgc_APhHomCueArr startJets;
    kgc_APhHomCueArr jets;  // at the points, in the frame seen last

    kim_ByteImage window;
    kbs_ByteArr warpBuffer;
    kgc_APhSpcCueImg jetImage;
  };
  kbs_OwnState<State> state_;
};

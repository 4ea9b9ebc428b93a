// What face detectors report: a window, the head's pose in it, and how strongly it answered.
#pragma once

#include "detector/window_overlap.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "tensor/float3d_arrs.h"
#include "tensor/rect.h"

class qde_DetInfo : public kbs_ObjectImpl<qde_DetInfo, kbs_Object> {
 public:
  qde_DetInfo() = default;
  qde_DetInfo(const kts_Float3DVec& ulsA, float actA, float tiltA, float panA, float rollA,
              int32_t gdxA, int32_t hitA)
      : uls(ulsA), tilt(tiltA), pan(panA), roll(rollA), act(actA), gdx(gdxA), hit(hitA) {}

  kts_Float3DVec uls;  // the window's upper left corner in pixels, and its scale
  float tilt = 0;      // degrees, like pan and roll
  float pan = 0;
  float roll = 0;
  float act = 0;    // the activity: above 0 for a face
  int32_t gdx = 0;  // the detector's pose channel or reference graph
  int32_t hit = 1;  // how many windows were merged into this one

  void fields(kbs_FieldIo& io);
};

// Below, `width` and `height` are the detector's window size at scale 1. Two windows overlap when
// they share more than `threshold` times the area of the smaller one. `clear` does nothing here:
// setSize(0) empties the list.
class qde_DetInfoArr : public kbs_ObjectImpl<qde_DetInfoArr, kbs_Object>,
                       public krt_TmplArr<qde_DetInfo> {
 public:
  kbs_IntArr sortByAct(kbs_SortOrder direction) const;  // the indices; the list stays as it is

  // These return the new size. Suppression leaves the strongest first. A record takes over the hits
  // of those that it removes when they have its gdx and its roll.
  int32_t keepHits(int32_t minHits);
  int32_t suppressOverlaps(float threshold, int32_t width, int32_t height);
  int32_t suppressOverlapsSamePose(float threshold, int32_t width, int32_t height);  // tilt and pan

  // Lists the indices group after group: the strongest record that is left, then all that overlap
  // it. Returns the number of groups.
  int32_t groupOverlaps(float threshold, int32_t width, int32_t height, kbs_IntArr& order,
                        kbs_IntArr& groupSizes) const;

  void fields(kbs_FieldIo& io);

 private:
  int32_t suppress(float threshold, int32_t width, int32_t height, bool samePoseOnly);
};

// The suppression of qde_DetInfoArr for arrays of equal size. `extra` moves along with the others.
int32_t qde_suppressOverlappingWindows(float threshold, int32_t width, int32_t height,
                                       kts_Float3DVecArr& corners, kbs_FloatArr& acts);
int32_t qde_suppressOverlappingWindows(float threshold, int32_t width, int32_t height,
                                       kts_Float3DVecArr& corners, kbs_FloatArr& acts,
                                       kbs_FloatArr& extra);

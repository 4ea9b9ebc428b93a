// The verdicts of a rectangle cascade on a grid of windows, found for all of them at once in the
// lanes of vectors. Status, stage and confidence are those that the feature itself would give.
#pragma once

#include "stagedfeature/grey/rect_lanes.h"

// Window origins on one axis, both ends included.
struct qlf_WindowRange {
  int64_t first, last;

  bool isEmpty() const { return last < first; }
};

class qlf_GridVerdicts {
 public:
  // `corner` is the window in the first column of the image, on the first row of the grid. The
  // cascade must be usable, and neither range empty.
  void judge(const qlf_RectLanes& cascade, const qlf_Patch& corner, qlf_WindowRange columns,
             qlf_WindowRange rows, int32_t stride);
  // Of a window on that grid. It stays valid until the next call.
  const qlf_Opinion& at(int32_t x, int32_t y);

 private:
  qlf_WindowBand band_;
  qlf_WindowRuns runs_;
  qlf_WindowMarks passed_;
  krt_TmplArr<uint32_t> stagesPassed_;
  qlf_Opinion opinion_;
};

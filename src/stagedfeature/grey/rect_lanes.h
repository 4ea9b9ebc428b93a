// A rectangle cascade laid out to judge several neighbouring windows at once, one in each lane of a
// vector. Every window gets exactly the verdict that the feature itself would give.
#pragma once

#include "stagedfeature/feature/rect_feature.h"
#include "stagedfeature/grey/window_runs.h"

// Some rows of windows, and what is known about each. Window i has its corner i entries behind that
// of `origin`. The integral images must have kim_INTEGRAL_SPARE entries behind them.
struct qlf_WindowBand {
  qlf_Patch origin;  // in the first column
  int32_t windows = 0;
  krt_TmplArr<int32_t> norm;
  krt_TmplArr<float> activity;
  krt_TmplArr<float> confidence;

  void reset(const qlf_Patch& corner, int32_t rows);
  void startRuns(qlf_WindowRuns& runs) const;  // empty, with the lanes of this processor

  int32_t windowAt(int32_t x, int32_t y) const { return (y - origin.y) * origin.intWidth + x; }
  int32_t xOf(int32_t window) const { return window % origin.intWidth; }
  int32_t yOf(int32_t window) const { return window / origin.intWidth + origin.y; }

  // Keeps the windows whose variance is above the minimum, and finds their norms.
  void gate(qlf_WindowRuns& runs, float invArea, float minVariance);
};

class qlf_RectLanes {
 public:
  // Takes a snapshot of the active stages. That works for a rectangle feature and for sequences of
  // them; after any other feature the cascade is not usable.
  void assign(const qlf_Feature& feature);
  bool usable() const { return usable_; }

  // Both keep the windows that pass all stages. The first is evaluate(patch, invDev) for windows
  // that came through the gate. The second is evaluate(patch, opinion), and leaves the confidence
  // of every window in the band, also of the rejected ones.
  void thin(qlf_WindowBand& band, qlf_WindowRuns& runs) const;
  // `stagesPassed`, if given, has a counter for each window of the band.
  void judge(qlf_WindowBand& band, qlf_WindowRuns& runs, uint32_t* stagesPassed = nullptr) const;

  // A table with a single step needs no lookup: the argument is compared with that of the step.
  struct Record : qsf_RectRecord<qlf_GreyFamily> {
    bool singleStep = false;
    int32_t belowStep = 0;  // the last argument that gets the first activation
    uint32_t rise = 0;      // what the step adds to that activation
  };
  struct Stage {
    krt_TmplArr<Record> records;
    uint32_t baseSum = 0;  // the first activations of the records with a single step
    float threshold = 0;
  };

 private:
  struct Element {
    float invArea = 0;
    float minVariance = 0;
    krt_TmplArr<Stage> stages;
  };

  bool append(const qlf_Feature& feature);

  krt_TmplArr<Element> elements_;
  bool usable_ = false;
};

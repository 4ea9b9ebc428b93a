#include "stagedfeature/landmark/grid_verdicts.h"

void qlf_GridVerdicts::judge(const qlf_RectLanes& cascade, const qlf_Patch& corner,
                             qlf_WindowRange columns, qlf_WindowRange rows, int32_t stride) {
  band_.reset(corner, int32_t(rows.last - rows.first + 1));
  band_.startRuns(runs_);
  for (int64_t y = rows.first; y <= rows.last; y += stride)
    for (int64_t x = columns.first; x <= columns.last; x += stride)
      runs_.add(band_.windowAt(int32_t(x), int32_t(y)), 1);

  stagesPassed_.setSize(band_.windows);
  stagesPassed_.fill(0);
  cascade.judge(band_, runs_, stagesPassed_.data());
  passed_.reset(band_.windows);
  runs_.forEach([&](int32_t window) { passed_.insert(window); });
}

const qlf_Opinion& qlf_GridVerdicts::at(int32_t x, int32_t y) {
  const int32_t window = band_.windowAt(x, y);
  opinion_.status = passed_.contains(window) ? qsf_Verdict::passed : qsf_Verdict::rejected;
  opinion_.stage = stagesPassed_[window];
  opinion_.confidence = band_.confidence[window];
  return opinion_;
}

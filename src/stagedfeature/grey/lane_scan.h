// The fast form of the grey scan. It takes a band of rows at once and lets each rectangle channel
// judge all its windows together. Then it reports them one by one, in the order of the plain loop.
#pragma once

#include "stagedfeature/grey/rect_lanes.h"
#include "stagedfeature/grey/scan_plan.h"
#include "stagedfeature/grey/scan_pyramid.h"

class qlf_LaneScan {
 public:
  // The late stages see few windows, so a band must be high for them to share the cost of a record.
  static constexpr int32_t bandHeight = 64;

  void setChannels(const qlf_ScanChannels& channels);
  // The channels that judge the grid must all be rectangle cascades; any kind may follow them.
  bool suitsChannels() const { return suitsChannels_; }

  // The image rows that a band reads. A section of that height leaves every channel the room that
  // it has in the whole image.
  int32_t rowsRead(const qlf_ScanGrid& grid, int32_t patchHeight) const;
  // Scans grid rows from `firstY` on, as far as the section reaches at most. Returns the next row.
  int32_t scanBand(const qlf_ScanPyramid& pyramid, const qlf_ScanGrid& grid, int32_t firstY,
                   qsf_HitSink<qlf_GreyFamily>& sink);

 private:
  // One window that one main channel is to judge. It starts as a reset verdict does.
  struct Request {
    int32_t x;
    int32_t y;
    int32_t channel;
    int32_t status = qsf_Verdict::rejected;
    float confidence = 0;
  };
  struct MainChannel {
    qlf_RectLanes cascade;
    krt_TmplArr<int32_t> requests;  // indices into requests_
  };
  struct PreHit {
    int32_t window;
    int32_t channel;
    auto operator<=>(const PreHit&) const = default;
  };

  void listGridPoints(const qlf_ScanGrid& grid, int32_t firstY, int32_t lastY);
  void runPreChannels(const qlf_ScanGrid& grid);
  void requestAroundPreHits(const qlf_ScanGrid& grid);
  void requestGrid(const qlf_ScanGrid& grid, int32_t firstY, int32_t lastY);
  void request(int32_t x, int32_t y, int32_t channel);
  void answerRequests(const MainChannel& channel);
  void report(const qlf_ScanPyramid& pyramid, qsf_HitSink<qlf_GreyFamily>& sink) const;
  bool hasRoom(int32_t x, int32_t y, qsf_Footprint footprint) const;

  qlf_ScanChannels channels_;
  krt_TmplArr<qlf_RectLanes> pre_;
  krt_TmplArr<MainChannel> main_;
  bool suitsChannels_ = false;

  qlf_WindowBand band_;
  qlf_WindowRuns gridPoints_;
  qlf_WindowRuns survivors_;
  krt_TmplArr<PreHit> preHits_;
  krt_TmplArr<Request> requests_;  // in the order of the plain loop
  qlf_WindowMarks marks_;
};

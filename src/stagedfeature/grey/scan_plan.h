// Which windows a grey scan visits at one scale, and with which channels.
#pragma once

#include "stagedfeature/feature/channel_list.h"
#include "tensor/rect.h"

using qlf_GreyChannels = qsf_ChannelList<qlf_GreyFamily>;

// With pre channels, these judge a coarse grid, and the main channels that they open judge every
// window around a grid point. Without them all main channels judge the grid.
struct qlf_ScanChannels {
  enum Opening {
    byPose,   // A pre channel opens the main channels whose pose it tolerates.
    byIndex,  // It opens the main channel of its own index.
  };
  qlf_GreyChannels* pre = nullptr;
  qlf_GreyChannels* main = nullptr;
  Opening opening = byPose;

  bool twoStage() const { return pre->size() > 0; }
  int32_t gridStep() const { return (twoStage() ? *pre : *main)[0].translationMargin(); }

  // The hits of the pre channels decide on those of the main channels.
  void openMain() const {
    if (opening == byPose)
      main->selectMatching(*pre);
    else
      main->hitIndices = pre->hitIndices;
  }
};

// Upper left corners of windows in the scaled image: from (reach, reach) in steps up to the last.
struct qlf_ScanGrid {
  int32_t step = 1;
  int32_t reach = 0;  // how far the windows around a grid point lie from it
  int32_t lastX = 0;
  int32_t lastY = 0;
  float minVariance = 0;
  krt_TmplArr<kts_IntRect> exclusions;  // grid points that the pre channels leave out

  bool excludes(int32_t x, int32_t y) const {
    return std::any_of(exclusions.begin(), exclusions.end(),
                       [=](auto& rect) { return rect.inside(x, y); });
  }

  template <class Visit>
  void forEachAround(int32_t x, int32_t y, const Visit& visit) const {
    for (int32_t nearY = y - reach; nearY <= y + reach; ++nearY)
      for (int32_t nearX = x - reach; nearX <= x + reach; ++nearX) visit(nearX, nearY);
  }
};

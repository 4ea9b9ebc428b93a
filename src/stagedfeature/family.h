// Staged features come as twins: module qcf judges colour patches, module qlf grey ones. What both
// do alike is written once, as a template over one of these two families.
#pragma once

#include <cstdint>

struct ColourFamily {
  using Feature = class qcf_Feature;
  using Patch = class qcf_Patch;
  using Opinion = class qcf_Opinion;
  using Specs = class qcf_Specs;
  static constexpr bool colour = true;
  static constexpr int32_t entriesPerPixel = 4;  // in an integral image: one for each channel
};

struct GreyFamily {
  using Feature = class qlf_Feature;
  using Patch = class qlf_Patch;
  using Opinion = class qlf_Opinion;
  using Specs = class qlf_Specs;
  static constexpr bool colour = false;
  static constexpr int32_t entriesPerPixel = 1;
};

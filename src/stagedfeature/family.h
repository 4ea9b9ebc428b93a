// Staged features come as twins: module qcf judges colour patches, module qlf grey ones. What both
// do alike is written once, under the prefix qsf, mostly as a template over one of these families.
#pragma once

#include <cstdint>

struct qcf_ColourFamily {
  using Feature = class qcf_Feature;
  using Patch = class qcf_Patch;
  using Opinion = class qcf_Opinion;
  using Specs = class qcf_Specs;
  static constexpr bool colour = true;
  static constexpr int32_t entriesPerPixel = 4;  // in an integral image: one for each channel
};

struct qlf_GreyFamily {
  using Feature = class qlf_Feature;
  using Patch = class qlf_Patch;
  using Opinion = class qlf_Opinion;
  using Specs = class qlf_Specs;
  static constexpr bool colour = false;
  static constexpr int32_t entriesPerPixel = 1;
};

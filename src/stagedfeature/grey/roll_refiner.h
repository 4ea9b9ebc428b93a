// Finds a face's roll more finely than the channels are spaced, by showing the face to its channel
// at five angles.
#pragma once

#include "detector/det_info.h"
#include "image/byte_image.h"
#include "kernel/basic/number_arrs.h"
#include "stagedfeature/feature/feature.h"
#include "stagedfeature/feature/patch_size.h"

class qlf_RollRefiner {
 public:
  // The roll at which the channel answers best. It may lie beyond 180 degrees. A channel that is
  // larger than the window cannot be asked, and the face keeps its roll.
  float refinedRoll(const kim_ByteImage& image, const qde_DetInfo& face, const qlf_Feature& channel,
                    const qsf_PatchSize& size);

 private:
  kim_ByteImage pixels_;
  kbs_IntArr linear_;
  kbs_IntArr squared_;
  kbs_ByteArr warpWork_;
};

// A boosted cascade of weak classifiers. Each adds up weighted rectangles of the patch and looks
// the result up in its table of activations.
#pragma once

#include <vector>

#include "image/int_image.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/basic/scratch.h"
#include "kernel/runtime/wide.h"
#include "patchfeature/feature/turnable_feature.h"

class qpf_RectFeature : public kbs_ObjectImpl<qpf_RectFeature, qpf_TurnableFeature> {
 public:
  // Set these before the first evaluation, which keeps what it derives from them.
  int32_t tblSize = 0;
  // Four corners a rectangle, as indices into the patch's integral image: upper left, upper right,
  // lower left, lower right.
  kbs_ShortArr idxArr;
  kbs_ShortArr cntArr;  // the number of rectangles of each weak classifier
  kbs_FloatArr wgtArr;  // one for each rectangle
  kbs_FloatArr thrArr;  // one offset for each weak classifier
  kbs_FloatArr actArr;  // one table for each weak classifier
  // Empty, or for each weak classifier the threshold that closes a stage there, or -1e20.
  kbs_FloatArr rejArr;
  // False positive and false negative rates, only for information.
  float trainFpr = 1;
  float trainFnr = 0;
  float testFpr = 1;
  float testFnr = 0;

  bool closesStage(int32_t weak) const {
    return weak < rejArr.size() && double(rejArr[weak]) > -1e20;
  }

  // Without thresholds every form answers the sum of the activations. With them, a window gets the
  // mean margin of the stages, and a patch the last margin over the number of weak classifiers.
  float integralActivity(const uint32_t* window, int32_t stride, float invDev) const override;
  void integralActivities(const qpf_WindowList& list, float* activities) const override;
  float activity(const uint8_t* patch, int32_t stride, float mean, float invDev) const override;
  // On the integral image of exactly one patch.
  float patchIntegralActivity(const uint32_t* integral, float factor) const;

  void releaseBuffers() override { work_.reset(); }
  void fields(kbs_FieldIo& io);

 private:
  // The model as the evaluation walks it, in an integral image of one stride.
  struct PlacedRect {
    int32_t upperLeft, upperRight, lowerLeft, lowerRight;
    float weight;

    uint32_t sum(const uint32_t* window) const {
      return window[upperLeft] - window[upperRight] - window[lowerLeft] + window[lowerRight];
    }
  };
  struct Stage {
    int32_t end;  // behind its last weak classifier
    float threshold;
  };
  struct Work {
    int32_t stride = -1;
    std::vector<PlacedRect> rects;
    std::vector<Stage> stages;
    kim_IntImage patchIntegral;
  };

  const Work& placedFor(int32_t stride) const;
  GridPoint corner(int32_t i) const;
  const float* table(int32_t weak) const { return actArr.data() + ptrdiff_t(weak) * tblSize; }
  float activation(int32_t weak, float response) const;
  float runningSum(const uint32_t* window, int32_t stride, float factor) const;
  float meanStageMargin(const uint32_t* window, int32_t stride, float factor) const;
  template <class L, class Survivors>
  KRT_INLINE void sumInLanes(Survivors& windows) const;
  template <class L, class Survivors>
  KRT_INLINE void stagesInLanes(Survivors& windows) const;

  void transform(Transform how) override;
  void checkModel() const;

  kbs_Scratch<Work> work_;
};

// Writes the (width + 1) * (height + 1) entries of a patch's integral image.
void qpf_integralImage(const uint8_t* patch, int32_t stride, int32_t width, int32_t height,
                       uint32_t* integral);

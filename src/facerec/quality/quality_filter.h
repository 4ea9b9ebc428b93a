// Measures how good the picture of a face is: its grey levels, its contrast at some landmarks, its
// sharpness, and whether it is overexposed. The record stays as it is; ask the module.
// The face is what its landmarks enclose, so two eyes alone are not enough.
#pragma once

#include "facerec/quality/quality_measures.h"
#include "featurevector/creator/face_normalisation.h"
#include "kernel/basic/own_state.h"
#include "pipeline/module.h"

class qfr_QualityFilter : public kbs_ObjectImpl<qfr_QualityFilter, kpi_Module> {
 public:
  kbs_ObjectRef refGraph;    // a kgp_SpatialGraph: where the face lies in the work image
  float scaleFactor = 1.3f;  // enlarges it about its centre
  int32_t workWidth = 128;   // a power of two from 8 on
  // Radii in the spectrum of the work image. After the first picture a change waits for `reset`.
  int32_t lowFrequencyBand = 0;
  int32_t middleFrequencyBand = 20;
  int32_t highFrequencyBand = 60;
  int32_t saturationRange = 10;  // levels so close to the face's brightest one are saturated
  kbs_IntArr featureNodeOnOff;   // by index of the reference graph: 1 where contrast is measured
  // A face is saturated when its brightest level and its saturated pixels exceed these.
  int32_t saturationIntensityThreshold = 200;
  int32_t saturationAreaThreshold = 20;
  bool outputFurtherInfo = false;  // also makes the work graph and the saturation mask

  // Of the picture inside the hull of the landmarks.
  const kbs_IntArr& histogram() const { return results_->levels.histogram; }
  int32_t minGrey() const { return results_->levels.min; }
  int32_t maxGrey() const { return results_->levels.max; }
  int32_t levelBits() const { return results_->levels.levelBits(); }
  int32_t rangeBits() const { return results_->levels.rangeBits(); }

  // Of the work image. They aren't finite for a face of one grey level, or without feature nodes.
  float featureMean() const { return results_->featureMean; }
  float featureVariance() const { return results_->featureVariance; }  // over rangeBits squared
  // The middle-to-high band of the spectrum relative to the rest. Mild blur lowers it, but strong
  // blur raises it again, even above the sharp face's, so it does not rank faces by sharpness.
  float frequencyRatio() const { return results_->frequencyRatio; }
  // Blur lowers the contrast too, so this value may rise with it.
  float qualityValue() const { return float(double(frequencyRatio()) * 100 / featureVariance()); }

  int32_t saturatedPixelCount() const { return results_->saturatedPixelCount; }
  bool saturated() const { return results_->saturated; }
  const kbs_IntArr& nodeOkFlags() const { return results_->nodeOkFlags; }  // 0 where saturated

  // The reference graph bent onto the face in the work image; and an image of the picture's size
  // that is 0 at the saturated pixels of the face and 1 elsewhere.
  const kgp_SpatialGraph& workGraph() const { return results_->workGraph; }
  const kim_ByteImage& saturationMask() const { return results_->saturationMask; }

  void reset() override { work_->prepared = false; }
  void resolveRefs() override { refGraph.resolveRefs(); }

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  int64_t saturationLevel() const { return int64_t(maxGrey()) - saturationRange; }
  void prepare();
  void measureContrast();
  void measureSaturation(const kts_FloatPolygon& hull);
  void flagSaturatedNodes(const kim_ByteImage& image, const kgp_SpatialGraph& graph);
  void maskSaturatedPixels(const kim_ByteImage& image, const kts_FloatPolygon& hull);

  struct Results {
    qfr_GreyLevels levels;
    float featureMean = 0;
    float featureVariance = 0;
    float frequencyRatio = 0;
    int32_t saturatedPixelCount = 0;
    bool saturated = false;
    kbs_IntArr nodeOkFlags;
    kgp_SpatialGraph workGraph;
    kim_ByteImage saturationMask;
  };
  struct Work {
    bool prepared = false;
    qfr_FrequencyBands bands;
    qfr_NormalisedFace face;
    kge_RBFMap2D warp;
  };
  kbs_OwnState<Results> results_;
  kbs_OwnState<Work> work_;
};

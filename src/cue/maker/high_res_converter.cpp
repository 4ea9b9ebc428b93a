/*
 * Describes a face by the frequency content of patches around its nodes, with one vector,
 * threshold and weight for each patch used. inProcess gets the centres from frame.normalise, picks
 * patches with bestPatches, runs takeBand and mapVector on each, and hands the results to makeCue.
 * `patches` and `vectors` run in parallel, but settings such as thresholds and maps are looked up
 * by the patch number in patches[i], never by i. Mixing the two goes unnoticed until cueVectors
 * selects a subset.
 */
#include "cue/maker/high_res_converter.h"

#include <cmath>
#include <numbers>

#include "cue/bits/bit_cue.h"
#include "cue/bits/bit_vec_arr_cue.h"
#include "cue/composite/siv_cue.h"
#include "cue/maker/cue_mapper.h"
#include "featurevector/creator/feature_vector_creator.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/visible_face.h"
#include "tensor/vec_utils.h"

KBS_CLASS(qfh_Converter, kpi_Module);

namespace {

// `values` may be unset, a single float for all patches, or an array with an entry for each patch
// number. An array that is too short is fatal.
float valueFor(int32_t patch, const kbs_ObjectRef& values, float ifEmpty = 0) {
  if (!values) return ifEmpty;
  if (const auto* common = kbs_maybe<kbs_FloatObj>(values.object.get())) return common->value;
  const auto& array = values.as<kbs_FloatArr>();
  krt_require(patch < array.size());
  return array[patch];
}

// The vectors of a flat picture have no length and stay as they are.
void scaleToMeanLengthOne(kts_FloatVecArr& vectors) {
  float sum = 0;
  for (const kts_FloatVec& vec : vectors) sum += kts_length(vec);
  if (sum == 0) return;
  // Lengths of 2, 4 and 6 add up to 12, so each vector is multiplied by 3 / 12 and they become
  // 0.5, 1 and 1.5. The patches keep their relative strength, which normalising each vector would
  // remove.
  for (kts_FloatVec& vec : vectors) vec *= float(vectors.size()) / sum;
}

// A patch that errs half of the time is worth nothing.
float weightOf(double errorRate) {
  // The negated comparison also catches NaN. Unset error rates arrive as 0, so all patches then
  // weigh the same.
  if (!(errorRate > 0)) return 1;
  // A rate of 0.1 gives 0.16 / 0.09, about 1.78, and 0.25 gives about 0.33. A rate of 1 divides by
  // zero, and weights() handles the infinite result.
  return float((0.5 - errorRate) * (0.5 - errorRate) / (errorRate * (1 - errorRate)));
}

}  // namespace

void qfh_Converter::inProcess() {
  kpi_runOptionalModule(lmRef, record_);
  if (!gate.admit(record_)) return;
  if (!kpi_hasVisibleFace(record_)) return kpi_leaveFaceOut(record_);
  qfr_requirePatchWidth(frame.patchWidth);
  // Stops at settings for which there is no path here, before any work on the patches: a region
  // analyzer, and negative limits other than -1.
  krt_require(cueVectors >= -1 && subDim >= -1 && !regionAnalyzer);

  const kge_Cluster2D centers = frame.normalise(record_, work_->face);
  const kbs_IntArr patches = bestPatches(centers.size());
  kts_FloatVecArr& vectors = work_->vectors;
  vectors.setSize(patches.size());
  for (int32_t i = 0; i < patches.size(); ++i) {
    const int32_t patch = patches[i];
    takeBand(work_->spectrum.at(work_->face.image, centers[patch], frame.patchWidth), patch,
             vectors[i]);
    mapVector(patch, vectors[i]);
  }
  if (!normalize) scaleToMeanLengthOne(vectors);
  kpi_storeTemplate(record_, record_.imageId(), makeCue(patches, vectors));
}

// In the order of the nodes when all are used, else the best first.
kbs_IntArr qfh_Converter::bestPatches(int32_t count) const {
  kbs_IntArr patches(count);
  patches.setIndexSequence(kbs_ASCENDING);
  if (cueVectors == -1 || cueVectors >= count) return patches;
  kbs_FloatArr rates(count);
  for (const int32_t patch : patches) rates[patch] = valueFor(patch, errorRates);
  // The sort yields patch numbers, not rates: rates of 0.2, 0.05 and 0.1 with a cueVectors of 2
  // leave patches 1 and 2.
  patches = rates.sortIndexed(rates, kbs_ASCENDING);
  patches.resize(cueVectors);
  return patches;
}

// qfr_FrequencyBand cannot serve here: it compares radii instead of frequencies, which rounds
// differently for cells on the edge of the band.
void qfh_Converter::takeBand(const kim_FloatImage& spectrum, int32_t patch,
                             kts_FloatVec& vec) const {
  const float lowest = valueFor(patch, fMin);
  // The corner of a square spectrum lies at about 1.41 times pi, so an unset fMax cuts nothing
  // off.
  const float limit = valueFor(patch, fMax, 2 * std::numbers::pi_v<float>);
  const float inverseHalfWidth = 1 / float(frame.patchWidth / 2);
  // Room for half of the cells, as the spectrum of a real picture repeats itself mirrored. The
  // callback writes without a check of its own, so qfr_forEachFrequency must not visit more cells
  // than that.
  vec.setSize(spectrum.size() / 2);
  int32_t count = 0;
  qfr_forEachFrequency(spectrum, [&](float radius, float magnitude) {
    // A radius of half the patch width stands for pi, a wave of two pixels. In a patch 16 wide,
    // radius 4 gives pi / 2.
    const float frequency = float(radius * inverseHalfWidth * std::numbers::pi);
    // The factor radius lifts the high frequencies, which are weak in natural pictures.
    if (frequency >= lowest && frequency < limit) vec[count++] = radius * magnitude;
  });
  vec.resize(count);
}

// The maps expect their input prepared in this order: mean removed, then length 1, each if set.
// The map shared by all patches precedes the patch's own. Mapping and cutting change the length,
// hence the second normalising.
void qfh_Converter::mapVector(int32_t patch, kts_FloatVec& vec) const {
  if (zeroAvg) kts_subtractMean(vec);
  if (normalize) vec.normalize();
  qfr_applyVectorMap(uniMap, vec);
  // Indexed by patch number, so even with a small cueVectors the array needs an entry for every
  // patch that may be chosen.
  if (vectorMapArr) vectorMapArr.as<kbs_ObjectArr>().elementAs<kts_VectorMap>(patch).map(vec, vec);
  qfr_keepLeading(vec, subDim);
  if (normalize) vec.normalize();
}

// They add up to 1. Error rates that give no finite sum, or the sum 0, give equal weights.
kbs_FloatArr qfh_Converter::weights(const kbs_IntArr& patches) const {
  kbs_FloatArr weights;
  for (const int32_t patch : patches) weights.append(weightOf(valueFor(patch, errorRates)));
  // The sum is 0 when all rates are 0.5, and infinite when one of them is 1. Four patches then get
  // 0.25 each.
  if (weights.sum() == 0 || !std::isfinite(weights.sum())) weights.fill(1);
  const float factor = 1 / weights.sum();
  for (float& weight : weights) weight *= factor;
  return weights;
}

krt_TmplPtr<kvc_Cue> qfh_Converter::makeCue(const kbs_IntArr& patches,
                                            const kts_FloatVecArr& vectors) const {
  const auto cue = krt_new<qfr_SivCue>();
  cue->id = cueFormatId;
  for (const kts_FloatVec& vec : vectors) {
    // One bit an element has a cue type of its own; qfr_vectorWithBits covers 2 to 16 and 32.
    if (cueBits == 1)
      cue->vecArr.appendEmpty().object = krt_new<qfh_BitCue>(vec);
    else
      cue->vecArr.appendEmpty().object = qfr_vectorWithBits(vec, cueBits);
  }
  // Thresholds and weights are appended in the order of the vectors, which ties entry i of all
  // three arrays to the same patch.
  for (const int32_t patch : patches) cue->thrArr.append(valueFor(patch, thresholds));
  cue->wgtArr = weights(patches);
  cue->fermiCenter = fermiCenter;
  cue->fermiFactor = fermiFactor;
  // Built from the finished cue, so everything above has to be set by now.
  if (createBitVecArrCue) return krt_new<qfh_BitVecArrCue>(*cue);
  return cue;
}

void qfh_Converter::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(108);
  io("lm ref =          ", lmRef);
  io("ref graph =       ", frame.refGraph);
  io("eye distance =    ", frame.eyeDistance);
  io("patch width =     ", frame.patchWidth);
  io("patch bit =       ", frame.patchBit);
  if (version >= 101) io("warp image =      ", frame.warpImage);
  io("f min =           ", fMin);
  io("f max =           ", fMax);
  if (version >= 102) io("uni map =         ", uniMap);
  io("vector map arr =  ", vectorMapArr);
  io("eer =             ", errorRates);
  io("thr =             ", thresholds);
  if (version >= 105) io("region analyzer = ", regionAnalyzer);
  if (version >= 104) io("sub dim =         ", subDim);
  if (version >= 107) io("cue vectors =     ", cueVectors);
  if (version >= 103) {
    io("zero avg =        ", zeroAvg);
    io("normalize =       ", normalize);
  }
  io("cue bits =        ", cueBits);
  io("cue format id =   ", cueFormatId);
  if (version >= 104) {
    io("fermi center =    ", fermiCenter);
    io("fermi factor =    ", fermiFactor);
  }
  if (version >= 106) io("min eye distance = ", gate.minEyeDistance);
  if (version >= 108) {
    io("min confidence =         ", gate.minConfidence);
    io("create bit vec arr cue = ", createBitVecArrCue);
  }
}

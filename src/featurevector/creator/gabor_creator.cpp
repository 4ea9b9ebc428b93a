/*
 * Normalises the face, takes one Gabor jet at each selected node and lays the coefficients out as
 * one flat vector. Jets of nodes in the mirror group are rearranged in place before that, so that
 * they read like jets from the other side of the face. Scaling to unit length and the vector map
 * follow, in this order. Face, jet image and jets stay in the work state, from which mirrorJets
 * takes what create has just filled in.
 */
#include "featurevector/creator/gabor_creator.h"

#include <algorithm>

#include "gabor/phase_math.h"
#include "kernel/runtime/object_class.h"
#include "tensor/float_vec.h"

KBS_CLASS(qfr_GaborFeatureVectorCreator, qfr_JetCreator);

namespace {

constexpr kbs_EnumName dataTypeRows[] = {{qfr_ABS_ONLY, "qfr_ABS_ONLY"},
                                         {qfr_PHS_ONLY, "qfr_PHS_ONLY"},
                                         {qfr_ABS_PHS_CONCAT, "qfr_ABS_PHS_CONCAT"},
                                         {qfr_ABS_PHS_INTERL, "qfr_ABS_PHS_INTERL"}};
constexpr kbs_EnumNames dataTypeNames(dataTypeRows);

// About the vertical axis. The horizontal wave has no partner: it runs backwards afterwards.
void mirrorLevel(kbs_AbsPhase* level, int32_t directions) {
  // With 8 directions, 1 swaps with 7, 2 with 6 and 3 with 5, while 4 stays. Entry 0 keeps its
  // place and has its phase negated modulo 65536.
  std::reverse(level + 1, level + directions);
  level[0].phase.value = uint16_t(-level[0].phase.value);
}

void copyCoefficients(const kgc_APhHomCueArr& jets, qfr_CmplVecDataType type, kts_FloatVec& out) {
  krt_require(type >= qfr_ABS_ONLY && type <= qfr_ABS_PHS_INTERL);
  const bool magnitudes = type != qfr_PHS_ONLY;
  const bool phases = type != qfr_ABS_ONLY;
  const int32_t count = qfr_checkedCount(jets.size(), jets.cueLength());
  out.setSize(qfr_checkedCount(count, magnitudes && phases ? 2 : 1));
  // Without coefficients there is no first row to point at.
  if (count == 0) return;

  const kbs_AbsPhase* coefficients = jets.row(0);
  const int32_t step = type == qfr_ABS_PHS_INTERL ? 2 : 1;
  // Phases alone start at 0, concatenated ones behind all magnitudes, interleaved ones at 1. With
  // 80 coefficients, the phase of coefficient 3 goes to 83 when concatenated and to 1 + 3 * 2 = 7
  // when interleaved.
  const int32_t firstPhase = type == qfr_ABS_PHS_CONCAT ? count : step - 1;
  if (magnitudes)
    for (int32_t i = 0; i < count; ++i) out[i * step] = coefficients[i].abs;
  if (phases)
    for (int32_t i = 0; i < count; ++i)
      out[firstPhase + i * step] = float(kgc_phaseResidue(coefficients[i].phase.value));
}

}  // namespace

ksm_OutStream& qfr_writeCmplVecDataType(ksm_OutStream& out, qfr_CmplVecDataType value) {
  return dataTypeNames.write(out, value);
}

ksm_InStream& qfr_readCmplVecDataType(ksm_InStream& in, qfr_CmplVecDataType& value) {
  int32_t number = 0;
  dataTypeNames.read(in, number);
  value = qfr_CmplVecDataType(number);
  return in;
}

float qfr_GaborFeatureVectorCreator::create(const kim_Image& image, const kgp_SpatialGraph& graph,
                                            kts_FloatVec& out) {
  auto& [face, jetImage, jets] = *work_;
  normalise(image, graph, face);
  jetImage.setImage(face.image, gaborParam);
  jetImage.cues(face.frame.cluster2D(qfr_groupMask(filterBit)), jets);
  if (mirrorBit != -1) mirrorJets();

  copyCoefficients(jets, cmplVecDataType, out);
  if (normalizeVector) out.normalize();
  qfr_applyVectorMap(vectorMap, out);
  return 1;
}

void qfr_GaborFeatureVectorCreator::mirrorJets() {
  requireParametricBank();
  const kgp_SpatialGraph& frame = work_->face.frame;
  int32_t jet = 0;
  for (int32_t i = 0; i < frame.nodeCount(); ++i) {
    if (!isSelected(frame.node(i))) continue;
    // The jets hold the selected nodes only, in the order of the frame. So the index must advance
    // here, before an unmirrored node is skipped.
    kbs_AbsPhase* coefficients = work_->jets.row(jet++);
    if (!isMirrored(frame.node(i))) continue;
    for (int32_t first = 0; first < jetSize(); first += gaborParam.directions)
      mirrorLevel(coefficients + first, gaborParam.directions);
  }
}

void qfr_GaborFeatureVectorCreator::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(104);
  io("gabor param =           ", gaborParam);
  io("ref graph =             ", refGraph);
  // A field that an older version lacks is not touched and keeps the value it had.
  if (version >= 102) io("filter bit =            ", filterBit);
  if (version >= 103) io("mirror bit =            ", mirrorBit);
  io("eye distance =          ", eyeDistance);
  io("work width =            ", workWidth);
  if (version >= 104) io("background suppression = ", backgroundSuppression);
  io("hist equalization =     ", histEqualization);
  if (version >= 101) io("cmpl vec data type =    ", cmplVecDataType, dataTypeNames);
  io("normalize vector =      ", normalizeVector);
  io("vector map =            ", vectorMap);
}

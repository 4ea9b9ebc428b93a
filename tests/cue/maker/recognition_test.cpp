// Makers and relators on photographs, through the exported interface as far as it reaches.
#include <gtest/gtest.h>

#include <functional>

#include "cue/bits/bit_img_relator.h"
#include "cue/bits/bit_vec_arr_cue.h"
#include "cue/compact/compact_relator.h"
#include "cue/composite/fused_relator.h"
#include "cue/composite/twin_relators.h"
#include "cue/make_cues.h"
#include "cue/maker/fused_converter.h"
#include "cue/maker/small_makers.h"
#include "cue/maker/twin_converter.h"
#include "support/make_vec.h"

namespace {

// Keeps the order of knownFaces, on which expectRecognition relies when it picks faces by index.
// Each face gets a new record, so nothing carries over from the one before.
std::vector<qmx_DCR> runOnKnownFaces(qmx_GeneralModule& maker) {
  std::vector<qmx_DCR> results;
  for (const KnownFace& face : knownFaces) {
    qmx_DCR record;
    putKnownFace(record, face);
    results.push_back((record >> maker).out());
  }
  return results;
}

// Each face of the group photograph must be more like its changed copy than like any other face.
void expectRecognition(const kpi_Module& model,
                       const std::function<float(const qmx_DCR&, const qmx_DCR&)>& score) {
  // The model passes through its text here, so a setting that is not written and read back has no
  // effect on the faces.
  qmx_GeneralModule maker;
  readModelText(maker, written(model));
  const std::vector<qmx_DCR> faces = runOnKnownFaces(maker);
  // Indexes of a face and its changed copy. For 1 and 5, the score of 1 with 5 must exceed that of
  // 1 with 0, 2, 3, 4 and 6. Face 0 has no pair and serves only as one of the others.
  for (const auto& [face, copy] : {std::pair<size_t, size_t>{1, 5}, {2, 4}, {3, 6}}) {
    const float own = score(faces[face], faces[copy]);
    for (size_t other = 0; other < faces.size(); ++other) {
      if (other == face || other == copy) continue;
      EXPECT_GT(own, score(faces[face], faces[other])) << face << " against " << other;
    }
  }
}

// Scores the packed template bytes. The relator goes through its text as the maker does, and it
// must suit the kind of cue that the maker writes.
void expectRecognitionByTemplates(const kpi_Module& model, const kvc_Relator& relatorModel) {
  qmx_Relator relator;
  readModelText(relator, written(relatorModel));
  expectRecognition(model, [&](const qmx_DCR& a, const qmx_DCR& b) {
    return relator.compare(templateIn(a).data(), templateIn(b).data());
  });
}

// Scores the stored cue objects without packing them, and uses the relator as it is given, not
// through its text.
void expectRecognitionByCues(const kpi_Module& model, const kvc_Relator& relator = kvc_Relator()) {
  expectRecognition(model, [&](const qmx_DCR& a, const qmx_DCR& b) {
    return relator.relate(kpi_storedTemplate(a.dcr()), kpi_storedTemplate(b.dcr()));
  });
}

// Shared by the tests of bit vectors alone, fused and as a twin, so a change here reaches all
// three. createBitVecArrCue selects the kind of cue that qfh_BitVecArrCueRelator compares.
qfh_Converter bitVectorMaker() {
  qfh_Converter maker = highResMaker(1);
  maker.fMax.setClone(kbs_FloatObj(2));
  maker.zeroAvg = maker.createBitVecArrCue = true;
  return maker;
}

TEST(Recognition, ByCompactTemplates) {
  expectRecognitionByTemplates(advancedMaker(), kvc_CompactCueRelator());
}

TEST(Recognition, ByQuantisedTemplates) {
  qqc_Relator relator;
  RelatorText{.weights = std::vector<float>(256, 1.0f)}.readInto(relator);
  qqc_Converter maker = quantisedMaker();
  // The maker normalises with the same weights that the comparison uses, so both agree on what a
  // full match is.
  maker.normRelatorRef.setClone(relator);
  expectRecognitionByTemplates(maker, relator);
}

TEST(Recognition, ByJets) {
  qfr_Converter maker = gaborMaker();
  expectRecognitionByCues(maker);
  // The same maker now writes a cue for the compact relator, so this second pass can go through
  // packed templates.
  maker.createAbsFloatCue = true;
  kbs_ObjectSet mapper;
  mapper.set(2, kbs_FloatObj(0.9f));
  maker.cueMapperRef.setClone(mapper);
  maker.cueBits = 8;
  expectRecognitionByTemplates(maker, kvc_CompactCueRelator());
}

TEST(Recognition, ByPatches) {
  for (const bool warpImage : {false, true}) {
    expectRecognitionByCues(patchMaker(warpImage));
    // The first argument goes with the warping: 32 with it, 6 without.
    qfh_Converter maker = highResMaker(warpImage ? 32 : 6, warpImage);
    maker.fMax.setClone(kbs_FloatObj(2));
    expectRecognitionByCues(maker);
  }
}

TEST(Recognition, ByBitVectors) {
  expectRecognitionByTemplates(bitVectorMaker(), qfh_BitVecArrCueRelator());
}

TEST(Recognition, ByBitImages) {
  qfh_BitImgRelator relator;
  relator.refGraph.setClone(referenceFace());
  relator.patchBit = patchGroup;
  relator.cols = 4;
  relator.patchWidth = 16;
  relator.searchWidth = 24;
  relator.maxDev = 3;
  expectRecognitionByCues(bitImgMaker(48), relator);

  qfh_BitImgRigid32Relator rigid;
  rigid.xb = rigid.yb = 1;
  rigid.cols = rigid.rows = 4;
  rigid.maxDev = 4;
  // The rigid relator gets a maker of its own, with warping on and 97 in place of 48.
  qfh_BitImgConverter maker = bitImgMaker(97);
  maker.warpImage = true;
  expectRecognitionByCues(maker, rigid);
}

TEST(Recognition, ByFusedTemplates) {
  qfr_FusedConverter maker;
  maker.converterList.appendEmpty().setClone(advancedMaker());
  maker.converterList.appendEmpty().setClone(bitVectorMaker());
  qfr_FusedRelator relator;
  // Makers, relators and weights belong together by position: the compact cue comes first with
  // weight 1, the bit vectors second with weight 2. Reordering one list alone would hand a relator
  // the wrong kind of cue.
  relator.relatorArr.appendEmpty().setClone(kvc_CompactCueRelator());
  relator.relatorArr.appendEmpty().setClone(qfh_BitVecArrCueRelator());
  relator.weightArr = makeVec({1, 2});
  expectRecognitionByTemplates(maker, relator);
}

TEST(Recognition, ByTwinTemplates) {
  qfh_TwinConverter maker;
  // The bit vectors come first here, the reverse of the fused test, and the relators below follow
  // the same order.
  maker.firstMaker.setClone(bitVectorMaker());
  maker.secondMaker.setClone(advancedMaker());
  qfh_TwinRelator relator;
  relator.firstRelator.setClone(qfh_BitVecArrCueRelator());
  relator.secondRelator.setClone(kvc_CompactCueRelator());
  // These go by position, twelve numbers, as many as qfh_TwinRelator writes after its two
  // relators.
  relator.fusion = {0, 1, 0, 1, 0.1f, 0.9f, 0, 0.1f, 0.9f, 1, 1, 1};
  expectRecognitionByTemplates(maker, relator);
}

}  // namespace

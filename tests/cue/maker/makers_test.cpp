/*
 * Runs the modules that turn a picture with landmarks into a template, and checks the templates
 * against ones worked out by hand. Most tests place noise so that its landmarks fit the reference
 * graph, which makes the expected section a plain cut from the picture. A record carries picture,
 * landmarks, confidence and approval into a maker and the template out again. Many tests put an
 * older template into the record first, because a maker that refuses a face must also remove what
 * was there. Later tests cover makers that run other makers, and two features that rate pixels
 * directly.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "cue/bits/bit_img_cue.h"
#include "cue/composite/fused_cue.h"
#include "cue/composite/siv_cue.h"
#include "cue/composite/twin_cue.h"
#include "cue/make_cues.h"
#include "cue/maker/fused_converter.h"
#include "cue/maker/region_classifier.h"
#include "cue/maker/rf_scalar_map.h"
#include "cue/maker/small_makers.h"
#include "cue/maker/twin_converter.h"
#include "cue/object_cue.h"
#include "cue/score_table.h"
#include "detector/rotation.h"
#include "featurevector/maps/elementary_maps.h"
#include "featurevector/maps/image_projector.h"
#include "gabor/on_demand_jet_image.h"
#include "kernel/basic/object_list.h"
#include "pipeline/general_module.h"
#include "pipeline/motion_cor.h"
#include "pipeline/status_converter.h"
#include "pipeline/visual_cue_converter.h"
#include "rectfeature/feature/feature.h"
#include "support/expect_fatal.h"
#include "support/face_record.h"
#include "support/make_vec.h"
#include "support/pictures.h"
#include "tensor/compact_vec.h"
#include "tensor/vec_utils.h"

namespace {

using Floats = std::vector<float>;

// Ignores picture and graph, so that the later steps can be followed in numbers. The return value
// is the one that can end up as the record's confidence.
struct FixedCreator : qfr_FeatureVectorCreator {
  float create(const kim_Image&, const kgp_SpatialGraph&, kts_FloatVec& out) override {
    out = makeVec({9, 2, 3, 12});
    return 0.25f;
  }
};

// A size of -1 takes the rest of the vector: slice(1) makes three values of four.
qfs_SubVecMap slice(int32_t offset, int32_t size = -1) {
  qfs_SubVecMap map;
  map.offset = offset;
  map.size = size;
  return map;
}

// A picture of noise whose landmarks lie exactly on the reference graph.
kpi_CommonDCR alignedNoise() {
  // Landmarks and reference coincide, so aligning neither scales nor turns nor moves the picture,
  // and its pixels can be compared directly.
  const kim_ByteImage picture = noisePicture(80, 80);
  kpi_CommonDCR record;
  record.setImageCopy(picture);
  record.setImageId(pictureId);
  record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH) = referenceFace();
  return record;
}

kim_ByteImage sectionOf(const kpi_CommonDCR& record, int32_t x, int32_t y, int32_t side) {
  kim_ByteImage section;
  section.assignSection(record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE),
                        {x, y, x + side, y + side});
  return section;
}

TEST(AdvancedConverter, MapsCutsAndNormalisesTheVector) {
  qfr_AdvancedConverter maker;
  maker.featureVectorCreator.object = krt_new<FixedCreator>();
  maker.cueBits = 32;
  maker.cueFormatId = 5;
  maker.normalizeVec = false;
  // A negative dimension leaves the vector whole.
  maker.outDim = -2;
  const kpi_CommonDCR record = faceRecord();
  kvc_FloatCue cue = madeBy<kvc_FloatCue>(maker, record);
  EXPECT_EQ(valuesOf(cue.vec), (Floats{9, 2, 3, 12}));
  EXPECT_EQ((Floats{float(cue.format), cue.fermiCenter, cue.fermiFactor}), (Floats{5, 0, 4}));
  // The creator's 0.25 is stored only when setConfidence asks for it.
  EXPECT_FALSE(record.findObject(kpi_CONFIDENCE));

  kbs_ObjectList maps;
  qfs_TransVecMap shift;
  shift.vec = makeVec({1, 1, 1});
  // The order counts: the slice makes (2, 3, 12), to which the shift of three values fits and
  // gives (3, 4, 13). The cut to two dimensions comes next and normalising last, so (3, 4) / 5 =
  // (0.6, 0.8).
  maps.appendEmpty().setClone(slice(1));
  maps.appendEmpty().setClone(shift);
  kbs_ObjectSet mapper;
  mapper.set(1, maps);
  // Slot 2 is a centre and slot 3 a factor. The maker's own centre 0.5 goes before the 0.125 given
  // here, while the factor 7 is taken over.
  mapper.set(2, kbs_FloatObj(0.125f));
  mapper.set(3, kbs_FloatObj(7));
  maker.cueMapperRef.setClone(mapper);
  maker.fermiCenter = 0.5f;
  maker.outDim = 2;
  maker.normalizeVec = maker.setConfidence = true;
  cue = madeBy<kvc_FloatCue>(maker, record);
  EXPECT_EQ(valuesOf(cue.vec), (Floats{0.6f, 0.8f}));
  EXPECT_EQ((Floats{cue.fermiCenter, cue.fermiFactor}), (Floats{0.5f, 7}));
  EXPECT_EQ(record.confidence(), 0.25f);

  // Fewer than 32 bits turn the float cue into a compact one.
  maker.cueBits = 6;
  EXPECT_EQ(madeBy<kvc_CompactCue>(maker).bits, 6);
  maker.createObjectCue = true;
  const auto objectCue = madeBy<kvc_ObjectCue>(maker);
  const auto& items = objectCue.ref.as<kbs_ObjectSet>();
  // The object cue holds the same vector packed to 6 bits in slot 0 and the format id, as a float,
  // in slot 1.
  EXPECT_EQ(textOf(*items.element(0)), textOf(kts_CompactVec(cue.vec, 6)));
  EXPECT_EQ(items.elementAs<kbs_FloatObj>(1).value, 5);

  EXPECT_FATAL((maker.createConfCue = true, madeBy<kvc_ObjectCue>(maker)));
  EXPECT_FATAL((maker.cueMapperRef.setClone(maps), madeBy<kvc_ObjectCue>(maker)));
}

TEST(GaborConverter, StoresJetsOrTheirMagnitudesOrTheirComplexValues) {
  qfr_Converter maker = gaborMaker();
  maker.cueBits = 8;  // counts only with a mapper
  const auto jets = madeBy<kgc_APhHomCueArr>(maker);
  ASSERT_EQ(jets.size(), 21);
  maker.createCplFloatCue = true;
  const kts_FloatVec complex = madeBy<kvc_FloatCue>(maker).vec;
  // Magnitudes win, although the complex form is still switched on.
  maker.createAbsFloatCue = true;
  const kts_FloatVec magnitudes = madeBy<kvc_FloatCue>(maker).vec;
  ASSERT_EQ(magnitudes.size(), 21 * 8);
  ASSERT_EQ(complex.size(), 21 * 16);
  // The 21 jets of length 1 together have length sqrt(21), by which the joint vector is divided.
  const float scale = 1 / std::sqrt(21.0f);  // each jet has length 1
  for (int32_t i = 0; i < magnitudes.size(); ++i) {
    // Coefficient i belongs to jet i / 8. In the complex vector real and imaginary part follow
    // each other, at 2 * i and 2 * i + 1.
    const kbs_AbsPhase coefficient = jets.row(i / 8)[i % 8];
    EXPECT_NEAR(magnitudes[i], coefficient.abs * scale, 1e-5);
    EXPECT_NEAR(complex[2 * i], kbs_Complex(coefficient).re * scale, 1e-4);
    EXPECT_NEAR(complex[2 * i + 1], kbs_Complex(coefficient).im * scale, 1e-4);
  }
  EXPECT_FATAL((maker.workWidth = 0, madeBy<kvc_FloatCue>(maker)));
}

TEST(GaborConverter, TakesItsJetsAtTheScaledAndCentredGraph) {
  const kpi_CommonDCR record = alignedNoise();
  kgp_SpatialGraph reference = referenceFace();
  const kts_Float3DVec center = reference.center(kgp_ALL_NODES);
  auto& landmarks = record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  // The landmarks' centre goes to the middle of the 80 pixel picture. The maker's 64 pixel frame
  // then begins at (80 - 64) / 2 = 8, and the centre lies at 32 within it.
  landmarks.translateAll(kts_Float3DVec(40, 40, 0) - center);
  kgc_APhSpcCueImg jetImage;
  kgc_APhHomCueArr expected;
  qfr_Converter maker = gaborMaker();
  jetImage.setImage(sectionOf(record, 8, 8, 64), maker.gaborParam);
  reference.translateAll(kts_Float3DVec(32, 32, 0) - center);
  // The expected jets have to be taken before the reference is distorted below.
  jetImage.cues(reference.cluster2D(kgp_ALL_NODES), expected);

  // Halved and moved far off: scaleFactor 2 has to undo the one and centerGraph the other.
  qfr_scaleFrame(reference, 0.5f);
  reference.translateAll({100, 0, 0});
  maker.refGraph.setClone(reference);
  maker.scaleFactor = 2;
  maker.centerGraph = true;
  // The expected jets come from the raw section, so the maker may not change the grey values
  // either.
  maker.histEqualization = false;
  EXPECT_GT(madeBy<kgc_APhHomCueArr>(maker, record).similarity(expected), 0.999f);
}

TEST(GaborConverter, AddsProjectorFeaturesAndAppliesTheMapper) {
  qfs_ImageProjector projector;
  projector.graph = referenceFace();
  projector.vectorMap.setClone(slice(0, 10));
  kbs_ObjectArr projectors;
  // Three projectors with ten values each make 30, of which ipjSubDim keeps 20, the first two.
  for (int i = 0; i < 3; ++i) projectors.appendEmpty().setClone(projector);
  qfr_Converter maker = gaborMaker();
  maker.createAbsFloatCue = true;
  maker.imageProjectorRef.setClone(projectors);
  maker.ipjSubDim = 20;
  const kts_FloatVec joint = madeBy<kvc_FloatCue>(maker).vec;
  ASSERT_EQ(joint.size(), 21 * 8 + 20);
  // The second projector's part. 21 jets and two projections of length 1 are joined, so each part
  // is left with 1 / sqrt(23).
  EXPECT_NEAR(kts_length(joint.subVec(10, 21 * 8 + 10)), 1 / std::sqrt(23.0f), 1e-5);

  kbs_ObjectSet mapper;
  // Slot 4 is the format id; with the overlay 0x100 it becomes 0x103, which the commands below
  // report too.
  mapper.set(4, kbs_IntObj(3));
  maker.cueMapperRef.setClone(mapper);
  maker.cueFormatIdOverlay = 0x100;
  maker.subSpaceDim = 5;
  const auto cue = madeBy<kvc_FloatCue>(maker);
  // The cut to five dimensions is followed by normalising, or the length would be below 1.
  EXPECT_EQ(cue.vec.size(), 5);
  EXPECT_NEAR(kts_length(cue.vec), 1, 1e-6);
  EXPECT_EQ(cue.format, 0x103);
  EXPECT_EQ(cue.fermiFactor, 20);

  kbs_ObjectList none;
  EXPECT_EQ(*reinterpret_cast<int32_t*>(maker.execute("get template id", nullptr)), 0x103);
  EXPECT_TRUE(*maker.executeWithObjects("get template id", none) == kbs_IntObj(0x103));
  // A command has to match to the letter, down to a trailing blank.
  EXPECT_FALSE(maker.canExecute("get template id "));
  EXPECT_FATAL(maker.execute("reset", nullptr));
  maker.cueMapperRef.as<kbs_ObjectSet>().set(8, kbs_IntObj(0));
  EXPECT_FATAL(madeBy<kvc_FloatCue>(maker));
}

TEST(BitImgConverter, BinarisesTheRectangleBetweenTheCornerNodes) {
  const kpi_CommonDCR record = alignedNoise();
  // The landmarks move but the reference does not, so the maker has to cut its rectangle at (5,
  // 9).
  record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).translateAll({5, 9, 0});
  qfh_BitImgCue expected;
  expected.binarize(sectionOf(record, 5, 9, 64), 6);
  qfh_BitImgConverter maker = bitImgMaker(32);
  // The face has the shape of the reference already, so warping must give the same bits as plain
  // cutting.
  for (const bool warpImage : {false, true}) {
    maker.warpImage = maker.warpGraph = warpImage;
    const auto cue = madeBy<qfh_BitImgCue>(maker, record);
    EXPECT_TRUE(cue.image.equal(expected.image)) << warpImage;
    // The stored graph is in coordinates of the rectangle, not of the picture, where the node lies
    // at 48 + 5.
    EXPECT_NEAR(cue.refGraph.as<kgp_SpatialGraph>().node(1).position.x, 48, 1e-4);
  }
  // The rectangle is 64 wide for an eye distance of 32, so 20.25 asks for 64 * 20.25 / 32 = 40.5
  // pixels, which become 40.
  maker.eyeDistance = 20.25f;
  maker.storeGraph = false;
  const auto small = madeBy<qfh_BitImgCue>(maker, record);
  EXPECT_EQ(small.width, 40);
  EXPECT_FALSE(small.refGraph);
  EXPECT_FATAL((maker.llcId = 99, madeBy<qfh_BitImgCue>(maker)));
}

TEST(BitImgConverter, GivesTheGraphTheShapeOfTheFace) {
  const kpi_CommonDCR record = alignedNoise();
  // The mouth moves 4 down while the eyes stay, so the scale is unchanged. The plain graph keeps
  // the reference's 54 - 20 = 34 between eye and mouth, the warped one has 38.
  record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).node(2).position.y += 4;  // the mouth
  qfh_BitImgConverter maker = bitImgMaker(32);
  for (const bool warpGraph : {false, true}) {
    maker.warpGraph = warpGraph;
    const auto cue = madeBy<qfh_BitImgCue>(maker, record);
    const auto& graph = cue.refGraph.as<kgp_SpatialGraph>();
    EXPECT_NEAR(graph.node(2).position.y - graph.node(0).position.y, warpGraph ? 38 : 34, 0.01);
  }
}

TEST(BitImgConverter, LeavesOutFacesWhoseShapeGivesNoRectangle) {
  const auto turned = [](float pan) { return qde_rotationFromAngles({0, pan, 0}, qde_TILT_FIRST); };
  // Scales x and y separately. Narrowing x to 0.2 makes the face five times as high for its eye
  // distance.
  const auto stretched = [](float x, float y) { return kts_Float3DMat(x, 0, 0, 0, y, 0, 0, 0, 1); };
  const struct {
    const char* what;
    kts_Float3DMat shape;
    float eyeDistance;
    bool made;
  } cases[] = {{"frontal", turned(0), 32, true},
               {"from one side", turned(85), 32, false},
               {"from the other side", turned(-85), 32, false},
               {"of negative height", stretched(1, 0.01f), 32, false},
               {"of less than a pixel", stretched(1, -0.1f), 32, false},
               {"higher than any face", stretched(0.2f, 1), 400, false}};
  for (const auto& c : cases) {
    qfh_BitImgConverter maker = bitImgMaker(c.eyeDistance);
    kgp_SpatialGraph face = masterFace(kts_Float3DMat::diagonal(16) * c.shape);
    face.translateAll({40, 40, 0});
    kpi_CommonDCR record = recordOf(noisePicture(80, 80), face);
    // Stands for the template of an earlier face: a refused face has to lose it, and not merely
    // get no new one.
    record.make<kvc_IdCue>(kpi_MAIN_VISUAL_CUE);
    kpi_runModule(maker, record);
    EXPECT_EQ(record.findObject(kpi_MAIN_VISUAL_CUE) != nullptr, c.made) << c.what;
    // Refusing the rectangle does not take back the approval of the face.
    EXPECT_TRUE(record.approved());
  }
}

TEST(FaceGate, RemovesTheTemplateOfDoubtfulAndSmallFaces) {
  const struct {
    qfh_FaceGate gate;
    // The face has an eye distance of 32 and a confidence of 0.5. Both limits are inclusive, as
    // the second row shows, and -1 switches a limit off.
    bool admitted;
  } cases[] = {{{-1, -1}, true}, {{32, 0.5f}, true}, {{32.1f, -1}, false}, {{-1, 0.51f}, false}};
  qfh_BitImgConverter bitImg = bitImgMaker(32);
  qfh_Converter highRes = highResMaker(32);
  for (const auto& c : cases) {
    bitImg.gate = highRes.gate = c.gate;
    for (kpi_Module* maker : std::initializer_list<kpi_Module*>{&bitImg, &highRes}) {
      kpi_CommonDCR record = alignedNoise();
      record.setConfidence(0.5f);
      record.make<kvc_IdCue>(kpi_MAIN_VISUAL_CUE);
      kpi_runModule(*maker, record);
      EXPECT_EQ(record.findObject(kpi_MAIN_VISUAL_CUE) != nullptr, c.admitted);
      EXPECT_TRUE(record.approved());
    }
  }
}

TEST(FaceGate, RefusesEyesInOnePointBeforeTheyAreFatal) {
  qfh_BitImgConverter bitImg = bitImgMaker(32);
  qfh_Converter highRes = highResMaker(32);
  bitImg.gate.minEyeDistance = highRes.gate.minEyeDistance = 10;
  // An eye distance of 0 lies below the limit of 10, so the gate has to decide before the face is
  // aligned. Without a gate such eyes are fatal, as the mistakes in the next test show.
  const kpi_CommonDCR record = recordOf(noisePicture(80, 80), makeGraph({{0, 9, 9}, {1, 9, 9}}));
  EXPECT_FALSE(bitImg.in(record).out().findObject(kpi_MAIN_VISUAL_CUE));
  EXPECT_FALSE(highRes.in(record).out().findObject(kpi_MAIN_VISUAL_CUE));
}

TEST(TemplateMakers, MakeNoTemplateWhereEverybodyWouldLookTheSame) {
  qqc_Converter preTemplateMaker = quantisedMaker();
  // In this mode the result goes under kpi_PRE_CUE, which is why the checks below look in both
  // places.
  preTemplateMaker.execute("set pretemplate mode", "out");
  kpi_VisualCueCnv jetMaker;
  kgc_APhSpcTrf trafo;
  trafo.bank = gaborMaker().gaborParam;
  jetMaker.trafoRef.setClone(trafo);
  // Node id, x and y. 0 and 1 are the eyes, and the picture is 80 wide.
  const std::vector<PlacedNode> face = {{0, 16, 20}, {1, 48, 20}, {45, 32, 54}};
  const struct {
    const char* what;
    std::vector<PlacedNode> landmarks;
    int32_t height;
    // One eye within the picture is enough, but a mouth alone is not. If the graph has no eyes,
    // one other landmark inside will do. Row 80 of an 80 pixel picture is already outside.
    bool made;
  } cases[] = {
      {"whole", face, 80, true},
      {"one eye", {{0, -16, 20}, {1, 16, 20}, {45, 0, 54}}, 80, true},
      {"a mouth", {{0, 16, -20}, {1, 48, -20}, {45, 32, 14}}, 80, false},
      {"the eyes of a larger copy", {{0, 90, 60}, {1, 150, 60}}, 80, false},
      {"without eyes", {{2, 16, 20}, {3, 90, 20}, {45, 32, 84}}, 80, true},
      {"without eyes, below", {{2, 16, 80}, {45, 32, 84}}, 80, false},
      {"no pixels", face, 0, false},
  };
  // Landmarks in a single point, eyes in a single point, and a coordinate that is no number:
  // unlike a face outside the picture these are fatal.
  const std::vector<PlacedNode> mistakes[] = {{{0, 20, 20}, {45, 20, 20}},
                                              {{0, 20, 20}, {1, 20, 20}, {45, 32, 54}},
                                              {{0, NAN, 20}, {1, 48, 20}, {45, 32, 54}}};
  for (const kbs_ObjectRef& held :
       {kbs_ObjectRef(advancedMaker()), kbs_ObjectRef(quantisedMaker()),
        kbs_ObjectRef(preTemplateMaker), kbs_ObjectRef(gaborMaker()), kbs_ObjectRef(patchMaker()),
        kbs_ObjectRef(highResMaker(32)), kbs_ObjectRef(bitImgMaker(32)), kbs_ObjectRef(jetMaker)}) {
    // Names the maker in each failure, since the eight of them share the checks.
    SCOPED_TRACE(held.object->classId().name);
    const auto run = [&](int32_t height, const std::vector<PlacedNode>& landmarks) {
      kpi_CommonDCR record = recordOf(noisePicture(80, height), makeGraph(landmarks));
      record.make<kvc_IdCue>(kpi_MAIN_VISUAL_CUE);  // of an earlier face
      // The quantised makers may write either result, so both are filled beforehand.
      if (kbs_maybe<qqc_Converter>(held.object.get())) record.make<kbs_IntObj>(kpi_PRE_CUE);
      kpi_runModule(held.as<kpi_Module>(), record);
      return record;
    };
    for (const auto& c : cases) {
      const kpi_CommonDCR result = run(c.height, c.landmarks);
      const bool hasResult =
          result.findObject(kpi_MAIN_VISUAL_CUE) || result.findObject(kpi_PRE_CUE);
      EXPECT_EQ(hasResult, c.made) << c.what;
      // Unlike the gate, this refusal takes the approval away too.
      EXPECT_EQ(result.approved(), c.made) << c.what;
    }
    for (const auto& landmarks : mistakes) EXPECT_FATAL(run(80, landmarks));

    kpi_CommonDCR noFace = recordOf(noisePicture(80, 80), {});
    // An approved record without a graph is a mistake in the order of modules. Once it is not
    // approved, the same record passes through unchanged in that respect.
    noFace.items().remove(kpi_MAIN_SPATIAL_GRAPH);
    EXPECT_FATAL(held.as<kpi_Module>().in(noFace));  // nobody has looked for a face
    noFace.setApproved(false);
    held.as<kpi_Module>().processApprovedOnly = false;
    EXPECT_FALSE(held.as<kpi_Module>().in(noFace).out().approved());
  }
}

TEST(PatchConverter, JoinsThePixelsAroundThePatchNodes) {
  const kpi_CommonDCR record = alignedNoise();
  kts_FloatVec lastPatch;
  // The last patch is 16 wide around (50, 50), so it begins at 42.
  qfs_pixelVector(lastPatch, sectionOf(record, 50 - 8, 50 - 8, 16));
  for (const bool warpImage : {false, true}) {
    qfh_AdvancedConverter maker = patchMaker(warpImage);
    const auto cue = madeBy<kvc_FloatCue>(maker, record);
    ASSERT_EQ(cue.vec.size(), patchCount * 256);
    // Patch 15 is the last of 16. Each has length 1 and the joint vector was divided by sqrt(16),
    // so times 4 brings the patch back.
    EXPECT_LT(kts_length(cue.vec.subVec(256, 15 * 256) * 4 - lastPatch), 0.01f);
    EXPECT_EQ(cue.fermiFactor, 4);

    qfr_NormalisedFace face;
    EXPECT_NEAR(maker.frame.normalise(record, face)[0].x, warpImage ? 8 : 16, 1e-3);
    EXPECT_EQ(face.image.height(), warpImage ? 52 : 68);
  }
  qfh_AdvancedConverter maker = patchMaker();
  // Two pixels less their mean are equal with opposite signs. Four such values, normalised
  // together, are each 0.5 or -0.5, as 4 * 0.25 = 1.
  maker.localVecMap.setClone(slice(0, 2));
  maker.globalVecMap.setClone(slice(0, 4));
  for (const float value : madeBy<kvc_FloatCue>(maker, record).vec)
    EXPECT_NEAR(std::fabs(value), 0.5f, 1e-5);
  EXPECT_FATAL((maker.frame.patchBit = -2, madeBy<kvc_FloatCue>(maker)));
}

// Refers into the cue, so with a temporary cue the result must be used within the same expression.
const kts_FloatVec& vectorOf(const qfr_SivCue& cue, int32_t i) {
  return cue.vecArr.elementAs<kts_FloatVec>(i);
}

TEST(HighResConverter, KeepsABandOfTheUpperHalfOfEachSpectrum) {
  const kpi_CommonDCR record = alignedNoise();
  kim_ByteImage& picture = record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  // Two bright rows and two dark ones in turn, the same in each column.
  for (int32_t y = 0; y < picture.height(); ++y)  // stripes, a wave of 4 pixels
    std::fill_n(picture.row(y), picture.width(), y % 4 < 2 ? 200 : 50);
  qfh_Converter maker = highResMaker(32);
  auto cue = madeBy<qfr_SivCue>(maker, record);
  ASSERT_EQ(cue.vecArr.size(), patchCount);
  ASSERT_EQ(vectorOf(cue, 0).size(), 16 * 8);
  // Row 4, column 8 of a spectrum with rows of 16: a wave of 4 pixels fits four times into the
  // patch, and nothing changes sideways.
  EXPECT_EQ(vectorOf(cue, 0).maxIndex(), 4 * 16 + 8);
  EXPECT_NEAR(kts_length(vectorOf(cue, 0)), 1, 1e-6);
  EXPECT_EQ(valuesOf(cue.wgtArr), Floats(patchCount, 1.0f / patchCount));

  // From 4 cells to below the square root of 17 there is only the wave itself.
  maker.fMin.setClone(kbs_FloatObj(float(M_PI / 2)));
  kbs_FloatArr limits(patchCount);
  limits.fill(1.6f);
  // Here the band ends where it begins, which leaves an empty vector and is no error.
  limits[1] = float(M_PI / 2);
  maker.fMax.setClone(limits);
  cue = madeBy<qfr_SivCue>(maker, record);
  EXPECT_EQ(vectorOf(cue, 0).size(), 1);
  EXPECT_EQ(vectorOf(cue, 1).size(), 0);

  EXPECT_FATAL((maker.fMax.setClone(makeVec({1})), madeBy<qfr_SivCue>(maker)));
  EXPECT_FATAL((maker.fMax.setClone(kbs_IntObj(1)), madeBy<qfr_SivCue>(maker)));
  EXPECT_FATAL((maker.frame.patchWidth = 12, madeBy<qfr_SivCue>(maker)));
  EXPECT_FATAL((maker.cueBits = 0, madeBy<qfr_SivCue>(maker)));
  EXPECT_FATAL((maker.regionAnalyzer.setClone(limits), madeBy<qfr_SivCue>(maker)));
}

TEST(HighResConverter, PrefersThePatchesThatErrLeast) {
  qfh_Converter maker = highResMaker(32);
  kbs_FloatArr rates(patchCount), thresholds(patchCount);
  kbs_ObjectArr maps;
  for (int32_t i = 0; i < patchCount; ++i) {
    // Patch 9 errs least and patch 2 comes next, so these are the two that cueVectors keeps, best
    // first.
    rates[i] = i == 9 ? 0.1f : i == 2 ? 0.25f : 0.4f;
    // Threshold and map tell the patch by its index, which shows that they travel with it when the
    // patches are sorted.
    thresholds[i] = float(i);
    maps.appendEmpty().setClone(slice(0, i + 1));
  }
  maker.errorRates.setClone(rates);
  maker.thresholds.setClone(thresholds);
  maker.vectorMapArr.setClone(maps);
  maker.subDim = 8;
  maker.cueVectors = 2;
  maker.cueFormatId = 3;
  const auto cue = madeBy<qfr_SivCue>(maker);
  EXPECT_EQ(cue.id, 3);
  EXPECT_EQ(valuesOf(cue.thrArr), (Floats{9, 2}));
  // The map of patch 9 gives ten values, cut to 8 by subDim; that of patch 2 gives three, which is
  // short enough.
  EXPECT_EQ(vectorOf(cue, 0).size(), 8);
  EXPECT_EQ(vectorOf(cue, 1).size(), 3);
  // The figures fit (0.5 - r)^2 / (r * (1 - r)) for an error rate r: 0.16 / 0.09 = 16 / 9 and
  // 0.0625 / 0.1875 = 1 / 3. Divided by their sum, the first is 16 / 19.
  EXPECT_NEAR(cue.wgtArr[0], 16.0f / 19, 1e-6);  // 16 / 9 against 1 / 3

  // With rates like these no patch has earned a weight, and the patches share evenly instead of
  // dividing by zero.
  for (const float useless : {0.5f, 1.0f}) {
    maker.errorRates.setClone(kbs_FloatObj(useless));
    EXPECT_EQ(valuesOf(madeBy<qfr_SivCue>(maker).wgtArr), (Floats{0.5f, 0.5f}));
  }
}

TEST(HighResConverter, WithoutNormalisingOnlyTheMeanLengthIsOne) {
  qfh_Converter maker = highResMaker(32);
  maker.normalize = false;
  maker.zeroAvg = true;
  maker.cueVectors = 2;
  const kpi_CommonDCR record = faceRecord();
  const auto cue = madeBy<qfr_SivCue>(maker, record);
  // One common scale serves both vectors: their lengths add up to 2, but neither has to be 1,
  // which the next check makes sure of.
  EXPECT_NEAR(kts_length(vectorOf(cue, 0)) + kts_length(vectorOf(cue, 1)), 2, 1e-5);
  EXPECT_GT(std::fabs(kts_length(vectorOf(cue, 0)) - 1), 0.001f);
  EXPECT_NEAR(vectorOf(cue, 0).mean(), 0, 1e-6);

  // A black picture has no length to divide by and has to give zeros, not NaN.
  record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE).fill(0);
  EXPECT_EQ(kts_length(vectorOf(madeBy<qfr_SivCue>(maker, record), 0)), 0);
}

TEST(FusedConverter, CollectsTheTemplatesOfItsMakers) {
  qfr_FusedConverter maker;
  maker.converterList.appendEmpty().setClone(advancedMaker());
  maker.converterList.appendEmpty().setClone(quantisedMaker());  // which stores a bare cue
  const auto cue = madeBy<qfr_FusedCue>(maker);
  ASSERT_EQ(cue.partCount(), 2);
  EXPECT_TRUE(kbs_maybe<kvc_CompactCue>(&cue.part(0)) && kbs_maybe<qqc_Cue>(&cue.part(1)));

  // One refusal spoils the whole, although the maker after it succeeds: a fused cue with a part
  // left out would not match others part by part.
  qfh_Converter refusing = highResMaker(32);
  refusing.gate.minEyeDistance = 1000;
  maker.converterList.appendEmpty().setClone(refusing);
  maker.converterList.appendEmpty().setClone(advancedMaker());
  EXPECT_FALSE(maker.in(faceRecord()).out().findObject(kpi_MAIN_VISUAL_CUE));
}

TEST(FusedAndTwinConverter, CountATemplateThatIsStillThere) {
  kpi_StatusCnv noMaker;
  qfr_FusedConverter fused;
  // The second module writes no template, but finds the one of the first still in the record, and
  // this counts as its part.
  fused.converterList.appendEmpty().setClone(advancedMaker());
  fused.converterList.appendEmpty().setClone(noMaker);
  EXPECT_EQ(madeBy<qfr_FusedCue>(fused).partCount(), 2);
  qfh_TwinConverter twin;
  twin.firstMaker.setClone(advancedMaker());
  twin.secondMaker.setClone(noMaker);
  EXPECT_TRUE(madeBy<qfh_TwinCue>(twin).second);

  // But not that of an earlier face.
  const kpi_CommonDCR record = faceRecord();
  fused.in(record);
  // Now just the module without a template is left, and the record still comes from the run
  // before. That older result must not be taken for a new part.
  fused.converterList.remove(0);
  EXPECT_FALSE(fused.in(record).out().findObject(kpi_MAIN_VISUAL_CUE));
  twin.in(record);
  std::swap(twin.firstMaker, twin.secondMaker);
  EXPECT_FALSE(twin.in(record).out().findObject(kpi_MAIN_VISUAL_CUE));
}

struct Waiting : kpi_Module {
  // Shared by all instances, because makers are copied and may clone what they hold; a counter in
  // the object would miss calls to a copy.
  static inline int forgot = 0;
  krt_TmplPtr<kbs_Object> clone() const override { return krt_new<Waiting>(*this); }
  void forgetFaces() override { ++forgot; }
};

// So that a list can tell them before any module runs.
TEST(ModulesThatRunOthers, PassOnThatFacesAreForgotten) {
  const auto expectToPassOn = [](kpi_Module& module) {
    Waiting::forgot = 0;
    module.forgetFaces();
    // Exactly once: a maker may neither swallow the call nor repeat it.
    EXPECT_EQ(Waiting::forgot, 1) << module.classId().name;
  };
  const auto withLandmarker = [&](auto maker) {
    maker.lmRef.object = krt_new<Waiting>();
    expectToPassOn(maker);
  };
  withLandmarker(qfr_AdvancedConverter());
  withLandmarker(qfr_Converter());
  withLandmarker(qfh_Converter());
  withLandmarker(qfh_AdvancedConverter());
  withLandmarker(qfh_BitImgConverter());
  withLandmarker(qqc_Converter());
  // Each place is filled alone, so that one passing the call on cannot hide that the other does
  // not.
  for (kbs_ObjectRef qfh_TwinConverter::*maker :
       {&qfh_TwinConverter::firstMaker, &qfh_TwinConverter::secondMaker}) {
    qfh_TwinConverter twin;
    (twin.*maker).object = krt_new<Waiting>();
    expectToPassOn(twin);
  }
  qfr_FusedConverter fused;
  fused.converterList.appendEmpty().object = krt_new<Waiting>();
  expectToPassOn(fused);
  kpi_MotionCor motion;
  motion.processModule.link.object = krt_new<Waiting>();
  expectToPassOn(motion);
  kpi_GeneralModule general;
  general.wrapped = krt_new<Waiting>();
  expectToPassOn(general);
}

TEST(TwinConverter, DoesWithoutTheSecondTemplateButNotWithoutTheFirst) {
  qfh_Converter refusing = highResMaker(32);
  // More than the eye distance of the test faces, so this maker refuses them.
  refusing.gate.minEyeDistance = 1000;
  qfh_TwinConverter maker;
  maker.firstMaker.setClone(advancedMaker());
  maker.secondMaker.setClone(refusing);
  const auto cue = madeBy<qfh_TwinCue>(maker);
  EXPECT_TRUE(cue.first && !cue.second);

  // The same two makers the other way round: the first now refuses, and the second's template may
  // not take its place.
  std::swap(maker.firstMaker, maker.secondMaker);
  EXPECT_FALSE(maker.in(faceRecord()).out().findObject(kpi_MAIN_VISUAL_CUE));
}

TEST(TemplateMakers, LetAPictureWithoutAFacePass) {
  qfh_Converter gated = highResMaker(32);
  gated.gate.minEyeDistance = 10;
  qfr_FusedConverter fused;
  fused.converterList.appendEmpty().setClone(advancedMaker());
  qfh_TwinConverter twin;
  twin.firstMaker.setClone(advancedMaker());
  for (const kbs_ObjectRef& maker :
       {kbs_ObjectRef(advancedMaker()), kbs_ObjectRef(quantisedMaker()), kbs_ObjectRef(gated),
        kbs_ObjectRef(fused), kbs_ObjectRef(twin)}) {
    // Makes the makers run on records that are not approved, so they have to notice the missing
    // face by themselves.
    maker.as<kpi_Module>().processApprovedOnly = false;
    for (const bool withGuess : {false, true}) {
      kpi_CommonDCR record;
      record.setImageCopy(noisePicture(80, 80));
      if (withGuess) {  // of a scan that saw no window
        // Eyes 1 pixel apart, a graph no maker should take seriously. Without the guess there is
        // no graph at all, which must not be fatal here.
        record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH) = makeGraph({{0, 0, 0}, {1, 0, 0}});
        record.setConfidence(-1);
        record.setImageId(1);
      }
      record.setApproved(false);
      const kpi_CommonDCR result = maker.as<kpi_Module>().in(record).out();
      EXPECT_FALSE(result.approved() || result.findObject(kpi_MAIN_VISUAL_CUE));
    }
  }
}

// Scores the sum of the pixels of its patch.
struct SumFeature : krf_ScanFeature {
  int32_t patchWidth() const override { return 3; }
  int32_t patchHeight() const override { return 2; }
  using krf_ScanFeature::evaluate;
  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale) const override {
    // An integral image holds the sum from its corner up to a pixel. The patch's last pixel is at
    // (2, 1), so for a patch in the corner one value is the whole sum.
    return float(integral(x + 2, y + 1)) * scale;
  }
};

TEST(RFScalarMap, TakesTheVectorForAPicture) {
  qfh_RFScalarMap map;
  map.feature.object = krt_new<SumFeature>();
  // The six values fill the 3 by 2 patch, stretched from 0..1 to 0..255: 1.2 and 1e30 are cut to
  // 255, -0.1 and NaN become 0, 0.5 becomes 128 and 0.004 becomes 1. Five values would not fill
  // it.
  EXPECT_EQ(map.map(makeVec({1.2f, -0.1f, 0.5f, NAN, 1e30f, 0.004f})), 255 + 128 + 255 + 1);
  EXPECT_FATAL(map.map(makeVec({1, 1, 1, 1, 1})));
}

TEST(RegionClassifier, RatesTheRegionOfTheAlignedFace) {
  kpi_CommonDCR record = alignedNoise();
  record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).translateAll({5, 9, 0});
  // The region begins at (10, 20) in the reference, and the face is moved by (5, 9). The section
  // has three rows, of which the region covers two.
  const kim_ByteImage region = sectionOf(record, 15, 29, 3);
  qfh_RegionClassifier classifier;
  classifier.refGraph.setClone(referenceFace());
  classifier.refRegion = {10, 20, 13, 22};
  classifier.feature.object = krt_new<SumFeature>();
  kpi_runModule(classifier, record);
  // A score s becomes the confidence (1 + s) / 2; the 1 is the start value of the sum.
  EXPECT_EQ(record.confidence(), float(std::accumulate(region.row(0), region.row(2), 1)) / 2);
  // The region is now 2 wide and no longer fits the feature's patch of 3.
  classifier.refRegion.vecMax.x = 12;
  EXPECT_FATAL(kpi_runModule(classifier, record));
}

}  // namespace

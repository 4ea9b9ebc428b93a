/*
 * Tests a filter that rates the picture quality of a face, and a module that judges from
 * successive frames whether a face is live. The helpers build configured objects and face records,
 * which go to in() directly or through a model with >>. Results come from the filter's getters,
 * which describe its latest run, or from the confidence of the outgoing record. The live check
 * remembers frames, so the order of calls on one module matters.
 */
#include "facerec/quality/live_check_module.h"
#include "facerec/quality/quality_filter.h"
#include "pipeline/spc_grp_cnv.h"
#include "support/expect_fatal.h"
#include "support/face_record.h"
#include "support/make_vec.h"

namespace {

kgp_SpatialGraph squareAt(float x, float y) {
  return makeGraph({{0, x, y}, {1, x + 40, y}, {2, x + 40, y + 40}, {3, x, y + 40}});
}

qfr_QualityFilter filterFor(const kgp_SpatialGraph& reference) {
  qfr_QualityFilter filter;
  filter.refGraph.setClone(reference);
  filter.featureNodeOnOff.append(1).append(1).append(1);
  return filter;
}

// The models locate only the eyes, which enclose no pixels, so a whole face is laid onto them.
qmx_DCR firstFaceIn(const kim_ByteImage& image) {
  qmx_DCR record;
  record.putGrayByteImage(image.data(), unsigned(image.width()), unsigned(image.height()));
  for (const char* model : {"find_faces.txt", "find_eyes.txt"}) {
    qmx_GeneralModule module;
    module.read(modelPath(model).c_str());
    record = (record >> module).out();
  }
  EXPECT_TRUE(record.approved());
  kpi_SpcGrpCnv wholeFace;
  wholeFace.inputReferenceGraph.setClone(makeGraph({{0, -1, -0.97f}, {1, 1, -0.97f}}));
  wholeFace.outputGraph.setClone(masterFace());
  qmx_GeneralModule converter = asModel(wholeFace);
  return (record >> converter).out();
}

TEST(QualityFilter, RowsWithoutPixelsTakeNoTime) {
  // This runs in the child process of EXPECT_EXIT. After two seconds the alarm's signal ends the
  // child, and the expected exit code 0 is missed.
  const auto measure = [] {
    ::alarm(2);
    // Without columns there is no pixel to visit, but a loop over the rows would still make two
    // billion rounds.
    qfr_GreyLevels::inside(squareAt(10, 10).boundingPolygon(), kim_ByteImage(0, INT32_MAX));
    std::_Exit(0);
  };
  EXPECT_EXIT(measure(), testing::ExitedWithCode(0), "");
}

TEST(QualityFilter, RatesABlurredFaceBelowASharpOne) {
  qmx_GeneralModule module =
      asModel(filterFor(masterFace(kts_Float3DMat::diagonal(20), {64, 64, 0})));
  // This refers to the object inside the module, so each run changes what the getters return. The
  // sharp ratio is therefore copied before the blurred picture goes through.
  const auto& filter = kbs_as<qfr_QualityFilter>(module.module());
  const kim_ByteImage sharp = greyPhotograph("astronaut.pgm");
  EXPECT_TRUE((firstFaceIn(sharp) >> module).out().approved());
  const float sharpRatio = filter.frequencyRatio();
  EXPECT_GT(filter.qualityValue(), 0);
  EXPECT_EQ(filter.rangeBits(), 8);

  kim_ByteImage small, blurred;
  small.scale(sharp, 128, 128);
  blurred.scale(small, 512, 512);
  firstFaceIn(blurred) >> module;
  EXPECT_LT(filter.frequencyRatio(), 0.9 * sharpRatio);
}

TEST(QualityFilter, FindsTheOverexposedCornerOfAFace) {
  kim_ByteImage image(100, 100);
  image.fill(100);
  for (int32_t y = 0; y < 30; ++y) std::fill_n(image.row(y), 30, 250);
  // The work graph equals the reference here, so work pixel 11 is image pixel 21. Of the 40 pixels
  // from 11 to 50 in each direction, the first 9 lie on the bright patch, which ends at image
  // pixel 29.
  qfr_QualityFilter filter = filterFor(squareAt(10.5f, 10.5f));
  filter.scaleFactor = 1;
  filter.workWidth = 64;
  filter.outputFurtherInfo = true;
  kpi_CommonDCR record = recordOf(image, squareAt(20.5f, 20.5f));
  const auto maskedPixels = [&] {
    const kim_ByteImage& mask = filter.saturationMask();
    return std::count(mask.data(), mask.data() + mask.size(), 0);
  };
  filter.in(record);
  EXPECT_EQ(maskedPixels(), 9 * 9) << "without a face box";
  // The box begins at row 25, so of the bright rows 21 to 29 the mask keeps 25 to 29, or 9 * 5
  // pixels. The histogram and the saturated count still cover 9 * 9.
  record.make<kts_FloatRect>(kpi_FACADE_BOUNDING_BOX).set(-50, 25, 500, 500);
  filter.in(record);

  EXPECT_EQ(filter.histogram()[250], 9 * 9);
  EXPECT_EQ(filter.histogram()[100], 40 * 40 - 9 * 9);
  EXPECT_EQ(filter.levelBits(), 2);
  // Node 0 lies on 250, nodes 1 and 2 on 100. Their mean is 150 and their variance (10000 + 2500 +
  // 2500) / 3 = 5000, before the division by 64.
  EXPECT_NEAR(filter.featureMean(), 150, 1);
  EXPECT_NEAR(filter.featureVariance(), 5000.0 / 64, 2);
  EXPECT_EQ(filter.saturatedPixelCount(), 9 * 9);
  EXPECT_TRUE(filter.saturated());
  EXPECT_EQ(textOf(filter.nodeOkFlags()), "kbs_IntArr size = 4 ( 0, 1, 1, 1 )");
  EXPECT_EQ(maskedPixels(), 9 * 5);
  EXPECT_NEAR(filter.workGraph().node(2).position.x, 50.5, 0.01);
}

TEST(QualityFilter, TakesAFaceAtTheBorderAndAnotherWorkWidth) {
  const kim_ByteImage image = greyPhotograph("bricks.pgm");
  qfr_QualityFilter filter = filterFor(squareAt(0, 0));
  filter.saturationIntensityThreshold = filter.saturationAreaThreshold = -1;
  for (const int32_t width : {64, 128}) {
    filter.workWidth = width;
    filter.in(recordOf(image, makeGraph({{0, -10, -10}, {1, 30, -10}, {2, 30, 30}})));
    EXPECT_TRUE(std::isfinite(filter.qualityValue()));
    EXPECT_EQ(filter.nodeOkFlags().size(), 4);
  }
  // Unlike 64 and 128, 100 is no power of two, and the filter refuses it.
  filter.workWidth = 100;
  EXPECT_FATAL(filter.in(recordOf(image, squareAt(0, 0))));
}

// Its first projection passes the magnitudes on, and its second is constant.
qfr_LiveCheckModule liveCheck() {
  qfr_LiveCheckModule check;
  check.refGraph.setClone(squareAt(12, 12));
  check.workWidth = 64;
  check.gaborParam.init(1, 2, 1, 0.5, 4, 3);
  check.bufSize = 3;
  kbs_ObjectSet analyzer;
  // Four nodes with one level and two directions give 8 magnitudes, hence 8 rows in both
  // projections.
  analyzer.set(0, identity(8));
  analyzer.set(1, kts_FloatMat(8, 1));
  check.analyzerRef.setClone(analyzer);
  return check;
}

float liveness(qmx_Module& module, const kim_ByteImage& frame, float x) {
  return (qmx_DCR(recordOf(frame, squareAt(x, 100))) >> module).out().confidence();
}

TEST(LiveCheck, ComparesHowTwoProjectionsVaryOverTheLastFrames) {
  const kim_ByteImage image = greyPhotograph("astronaut.pgm");
  qmx_GeneralModule module = asModel(liveCheck());
  for (int32_t sequence = 0; sequence < 2; ++sequence) {
    // The buffer holds three frames, so the first two give 0. Positions 200, 210, 220 and then
    // 210, 220, 220 vary in the first projection only, which gives nearly 1. After three frames at
    // 220 neither projection varies, and the result is 0.5.
    EXPECT_EQ(liveness(module, image, 200), 0);
    EXPECT_EQ(liveness(module, image, 210), 0);
    EXPECT_GT(liveness(module, image, 220), 0.99);
    EXPECT_GT(liveness(module, image, 220), 0.99);
    EXPECT_NEAR(liveness(module, image, 220), 0.5, 1e-4);
    // Without the reset, the second round would start with a full buffer and not with 0.
    module.execute("reset", nullptr);
  }
  EXPECT_FALSE(module.canExecute("Reset"));
}

TEST(LiveCheck, FindsNoChangeInBlackFramesThatAreTooSmall) {
  qmx_GeneralModule module = asModel(liveCheck());
  for (const float expected : {0.0f, 0.0f, 0.5f})
    EXPECT_EQ(liveness(module, kim_ByteImage(8, 8), -20), expected);
}

TEST(LiveCheck, NeedsTwoFramesOnlyWithAnAnalyzer) {
  const kim_ByteImage image = greyPhotograph("astronaut.pgm");
  qfr_LiveCheckModule check = liveCheck();
  check.bufSize = 1;
  qmx_GeneralModule module = asModel(check);
  EXPECT_FATAL(liveness(module, image, 200));
  check.analyzerRef.clear();
  module = asModel(check);
  EXPECT_EQ(liveness(module, image, 200), 0);
}

}  // namespace

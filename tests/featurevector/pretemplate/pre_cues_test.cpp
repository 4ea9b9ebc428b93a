/*
 * Cuts faces out of a photograph or a synthetic picture with the jpv and scl creators and checks
 * what comes back: crop size, landmark positions, pixels, stored bytes and fatal errors. Helpers
 * place the master face at a chosen eye distance and roll, set up the creators, and read graph and
 * image through kvc_PreCue, so that both kinds of cue go through the same checks. Several tests
 * also write a cue to bytes and load it into a qmx_DCR, which must find damage or false sizes
 * either on loading or on decoding.
 */
#include "detector/rotation.h"
#include "featurevector/pretemplate/jpv_coder.h"
#include "featurevector/pretemplate/jpv_pre_cue.h"
#include "featurevector/pretemplate/jpv_pre_cue_creator.h"
#include "featurevector/pretemplate/scl_pre_cue.h"
#include "featurevector/pretemplate/scl_pre_cue_creator.h"
#include "image/segm_lc_byte_image.h"
#include "support/expect_fatal.h"
#include "support/face_record.h"

namespace {

// In the middle of the astronaut's picture, of 512 x 512 pixels.
kgp_SpatialGraph face(float eyeDistance, float roll = 0) {
  // The eyes of the master face are 2 units apart, so half of eyeDistance as the scale puts them
  // eyeDistance pixels apart.
  kts_Float3DMat pose = qde_rotationFromAngles({0, 0, roll}, qde_PAN_FIRST);
  return masterFace(pose *= eyeDistance / 2, {256, 256, 0});
}

const kim_ByteImage& astronaut() {
  // Read once and shared by reference, so a test that needs other pixels has to make its own
  // picture.
  static const kim_ByteImage image = greyPhotograph("astronaut.pgm");
  return image;
}

qpt_JpvPreCueCreator jpvCreator() {
  qpt_JpvPreCueCreator creator;
  creator.refGraph.setClone(masterFace());
  return creator;
}

// At the reference scale the crop is 50 x 60 with the eyes 20 apart. The threshold is compared
// with how many times larger the face is in the picture, and it decides how the face is reduced.
qpt_SclPreCueCreator sclCreator(float threshold) {
  qpt_SclPreCueCreator creator;
  creator.refGraph.setClone(masterFace());
  creator.refDistance = 20;
  creator.refWidth = 50;
  creator.refHeight = 60;
  creator.sclThr = threshold;
  return creator;
}

kgp_SpatialGraph graphOf(const kbs_ObjectRef& preCue) {
  kgp_SpatialGraph graph;
  preCue.as<kvc_PreCue>().graph(graph);
  return graph;
}

kim_ByteImage imageOf(const kbs_ObjectRef& preCue) {
  kim_ByteImage image;
  preCue.as<kvc_PreCue>().image(image);
  return image;
}

// The result is in grey levels. One index runs over both pictures, so b needs at least as many
// pixels as a, and an empty a gives NaN, which fails the comparisons below.
double rmsError(const kim_ByteImage& a, const kim_ByteImage& b) {
  double sum = 0;
  for (int32_t i = 0; i < a.size(); ++i) sum += std::pow(a.data()[i] - b.data()[i], 2);
  return std::sqrt(sum / a.size());
}

TEST(JpvPreCue, KeepsARealFaceInFewBytes) {
  const kgp_SpatialGraph landmarks = landmarksOf(knownFaces[0]);
  qpt_JpvPreCueCreator creator = jpvCreator();
  const kbs_ObjectRef made = creator.create(astronaut(), landmarks, 17);
  const std::string blob = written(*made.object, ksm_BINARY);

  qmx_DCR record;
  record.putPreTemplate(blob.data(), unsigned(blob.size()));
  EXPECT_EQ(record.preTemplateSize(), blob.size());
  const kbs_ObjectRef received(*record.dcr().preCue());
  EXPECT_EQ(received.as<kvc_PreCue>().id(), 17);
  const kim_ByteImage decoded = imageOf(received);
  // The decoded picture takes one byte per pixel, so the stored form must need less than a fifth
  // of that.
  EXPECT_LT(blob.size(), size_t(decoded.size() / 5));

  // Zero in all three parameters makes the coding almost lossless. The second crop can therefore
  // stand for the true pixels when the loss at the default steps is measured.
  creator.yParam.floor = creator.yParam.factor = creator.yParam.base = 0;
  const kim_ByteImage nearlyExact = imageOf(creator.create(astronaut(), landmarks, 17));
  EXPECT_LT(rmsError(decoded, nearlyExact), 4);

  std::string damaged = blob;
  ++damaged[blob.size() / 2];
  EXPECT_FATAL(record.putPreTemplate(damaged.data(), unsigned(damaged.size())));
  // The id 17 is stored as the bytes 11 00 00 00, searched for in the intact blob. The explicit
  // length 4 keeps the zero bytes in the pattern. The four bytes before it become INT32_MAX, which
  // must end in a fatal error and not in a huge read.
  damaged.replace(blob.find(std::string("\x11\0\0\0", 4)) - 4, 4, "\xff\xff\xff\x7f");
  EXPECT_FATAL(record.putPreTemplate(damaged.data(), unsigned(damaged.size())));
}

TEST(JpvPreCue, TurnsOrGrowsWithTheRoll) {
  // Eyes 40 apart are enlarged to 60. Without upright the crop keeps the roll, and its sides blend
  // by the squared cosine and sine: at 30 degrees the width is 0.75 * 200 + 0.25 * 240 = 210 and
  // the height 0.75 * 240 + 0.25 * 200 = 230. The eye vector is then 60 * cos 30 = 51.96 by 60 *
  // sin 30 = 30.
  const struct {
    bool upright;
    float roll;
    int32_t width, height;
    kts_Float2DVec betweenEyes;
  } cases[] = {{false, 0, 200, 240, {60, 0}},
               {false, 90, 240, 200, {0, 60}},
               {false, 30, 210, 230, {51.96f, 30}},
               {true, 30, 200, 240, {60, 0}}};
  for (const auto& expected : cases) {
    qpt_JpvPreCueCreator creator = jpvCreator();
    creator.upright = expected.upright;
    const kbs_ObjectRef cue = creator.create(astronaut(), face(40, expected.roll), 0);
    EXPECT_EQ(imageOf(cue).width(), expected.width);
    EXPECT_EQ(cue.as<kvc_PreCue>().height(), expected.height);
    const kgp_SpatialGraph graph = graphOf(cue);
    const kts_Float3DVec eyes = graph.node(1).position - graph.node(0).position;
    EXPECT_NEAR(eyes.x, expected.betweenEyes.x, 0.05);
    // The absolute value leaves the direction of the turn open and checks its amount.
    EXPECT_NEAR(std::fabs(eyes.y), expected.betweenEyes.y, 0.05);
    // Distance alone is compared, because the offset of the landmarks from the middle of the crop
    // may turn with the face while its length stays 24.
    EXPECT_NEAR((graph.center(kgp_ALL_NODES) -
                 kts_Float3DVec(float(expected.width) / 2, float(expected.height) / 2, -12))
                    .norm(),
                24, 0.05);
  }
}

TEST(JpvPreCue, CodesColourAtItsOwnScale) {
  kim_SegmLCByteImage colour(astronaut());
  // The chroma encodes the place: u is half of x and v a quarter of y, so a colour found in the
  // crop tells where in the picture it came from.
  for (int32_t y = 0; y < colour.height(); ++y)
    for (int32_t x = 0; x < colour.width(); ++x)
      colour.uv()(x, y) = {uint8_t(x / 2), uint8_t(y / 4)};
  qpt_JpvPreCueCreator creator = jpvCreator();
  // Chroma is coded at half size, 100 x 120, but uvImage must hand it out at the full 200 x 240.
  creator.uvScale = 0.5f;
  qpt_JpvPreCue cue;
  creator.fill(colour, face(60), 0, cue);

  kim_UVByteImage chroma;
  cue.uvImage(chroma);
  ASSERT_EQ(chroma.width(), 200);
  ASSERT_EQ(chroma.height(), 240);
  const kts_Float3DVec eye = face(60).node(0).position;
  const kts_Float3DVec eyeInCrop = graphOf(kbs_ObjectRef(cue)).node(0).position;
  EXPECT_NEAR(chroma(int32_t(eyeInCrop.x), int32_t(eyeInCrop.y)).u, eye.x / 2, 4);
  EXPECT_NEAR(chroma(int32_t(eyeInCrop.x), int32_t(eyeInCrop.y)).v, eye.y / 4, 4);

  // 25000 * 0.004 = 100 and 30000 * 0.004 = 120 agree with the chroma already coded, so comparing
  // those sizes finds nothing wrong. The fatal error has to come from the enormous crop itself.
  cue.cropWidth = 25000;
  cue.cropHeight = 30000;
  cue.uvScale = 0.004f;  // fits the coded chroma
  EXPECT_FATAL(cue.uvImage(chroma));
  // The same cue is filled again, so the chroma of the first filling must be gone.
  creator.allowColor = false;
  creator.fill(colour, face(60), 0, cue);
  EXPECT_FALSE(cue.hasColor());
}

TEST(JpvPreCue, IsFatalWhenItsPicturesHaveAnotherSizeThanItSays) {
  // The coded grey picture is 21 x 20 throughout. Chroma should measure the crop times uvScale,
  // with some room for rounding: 21 * 0.5 = 10.5 lets both 10 and 11 pass, and at scale 4 a
  // picture of 86 x 78 passes for 84 x 80. At scale 1, 20 instead of 21 is refused.
  const struct {
    int32_t width, height, chromaWidth, chromaHeight;
    float uvScale;
    bool honest;
  } cases[] = {
      {21, 20, 0, 0, 1, true},      {500, 500, 0, 0, 1, false},    {21, 19, 0, 0, 1, false},
      {20, 21, 0, 0, 1, false},     {21, 20, 21, 20, 1, true},     {21, 20, 20, 20, 1, false},
      {21, 20, 21, 40, 1, false},   {21, 20, 10, 10, 0.5f, true},  {21, 20, 11, 10, 0.5f, true},
      {21, 20, 3, 10, 0.5f, false}, {21, 20, 10, 20, 0.5f, false}, {21, 20, 86, 78, 4, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    qpt_JpvPreCue cue;
    cue.cropWidth = c.width;
    cue.cropHeight = c.height;
    cue.uvScale = c.uvScale;
    qpt_Jpv().encodeImage(kim_ByteImage(21, 20), cue.yData);
    if (c.chromaWidth > 0)
      qpt_Jpv().encodeChroma(kim_UVByteImage(c.chromaWidth, c.chromaHeight), cue.uvData);
    const std::string blob = written(cue, ksm_BINARY);
    qmx_DCR record;
    // Loading and asking for the size must succeed for the dishonest cues too; the contradiction
    // shows when the pictures are decoded.
    record.putPreTemplate(blob.data(), unsigned(blob.size()));

    const qmx_ImageType type = cue.hasColor() ? qmx_RGB_BYTE_IMAGE : qmx_GRAY_BYTE_IMAGE;
    std::vector<uint8_t> pixels(size_t(record.imageSize(type, nullptr, nullptr)));
    const auto getImage = [&] {
      record.getImage(type, nullptr, nullptr, pixels.data(), int(pixels.size()));
    };
    if (c.honest)
      getImage();
    else
      EXPECT_FATAL(getImage());
  }
}

TEST(JpvPreCue, ASizeThatNoPictureHasIsNotHandedOut) {
  // Two negative sides multiply to a plausible 400, and the largest sides overflow the product, so
  // each side has to be checked before multiplying.
  for (const int32_t side : {-20, INT32_MAX}) {
    qmx_DCR record;
    // Made inside the record, the cue skips the checks of putPreTemplate, and imageSize has to
    // refuse it by itself.
    auto& cue = record.dcr().make<qpt_JpvPreCue>(kpi_PRE_CUE);
    cue.cropWidth = cue.cropHeight = side;
    EXPECT_FATAL(record.imageSize(qmx_RGB_BYTE_IMAGE, nullptr, nullptr));
  }
  qpt_JpvPreCue tall;
  tall.cropHeight = 4097;
  const std::string blob = written(tall, ksm_BINARY);
  EXPECT_FATAL(qmx_DCR().putPreTemplate(blob.data(), unsigned(blob.size())));
}

TEST(JpvPreCue, StepsFollowTheContrast) {
  qpt_JpvPreCueCreator creator = jpvCreator();
  creator.yRefContrast = 10;
  kim_ByteImage image(512, 512);
  image.fill(100);
  qpt_JpvPreCue cue;
  creator.fill(image, face(60), 0, cue);
  EXPECT_EQ(cue.yParam.floor, 0);
  EXPECT_NEAR(imageOf(kbs_ObjectRef(cue))(100, 100), 100, 2);

  // The edge at x = 256 runs through the middle of the face, so the crop is half 140 and half 100:
  // mean 120, standard deviation 20. The flat picture before had no contrast, which brought the
  // floor to 0.
  for (int32_t y = 0; y < 512; ++y) std::fill_n(image.row(y), 256, 140);
  creator.fill(image, face(60), 0, cue);
  EXPECT_NEAR(cue.yParam.floor, 20, 0.2);
  EXPECT_EQ(cue.yParam.base, 40);
}

TEST(JpvPreCue, CreatorReadsTheOldReferenceDistance) {
  std::string text = written(jpvCreator());
  const size_t start = text.find("qde_RefDistance");
  // The older form has a bare number where the newer one has a whole object. The version is
  // searched for after the first replacement, in the text already shortened.
  text.replace(start, text.find("ref center") - start, "48\n")
      .replace(text.find("1.01"), 4, "1.00");
  qpt_JpvPreCueCreator creator;
  readFrom(text, creator);
  EXPECT_EQ(creator.refDistance.value, 48);
  // Setting the id is accepted; the failure comes when create needs the distance to that landmark.
  creator.refDistance.id2 = 9999;
  EXPECT_FATAL(creator.create(astronaut(), face(60), 0));
}

TEST(SclPreCue, ChoosesItsMethodByTheSizeOfTheFace) {
  // A threshold of 0 resamples to exactly 20 between the eyes. With 2, a face 30 / 20 = 1.5 times
  // too large stays below it and is cut unscaled, about 50 * 1.5 = 75 wide. At 74 / 20 = 3.7 the
  // picture is reduced by the whole number 3, which leaves 24.67 between the eyes and a width near
  // 62.
  const struct {
    float threshold, eyeDistance;
    int32_t width;
    float eyeDistanceInCrop;
  } cases[] = {{0, 74, 50, 20}, {2, 30, 76, 30}, {2, 74, 62, 74 / 3.0f}};
  kim_ByteImage ramp(512, 512);
  // Grey is half of x, so the pixel at the eye in the crop reveals which column it was taken from.
  for (int32_t i = 0; i < ramp.size(); ++i) ramp.data()[i] = uint8_t(i % 512 / 2);
  for (const auto& expected : cases) {
    const kgp_SpatialGraph landmarks = face(expected.eyeDistance);
    const kbs_ObjectRef cue = sclCreator(expected.threshold).create(ramp, landmarks, 3);
    EXPECT_EQ(cue.as<kvc_PreCue>().width(), expected.width);
    EXPECT_NEAR(qpt_eyeDistance(graphOf(cue)), expected.eyeDistanceInCrop, 0.01);
    const kts_Float3DVec eye = graphOf(cue).node(0).position;
    EXPECT_NEAR(imageOf(cue)(int32_t(eye.x), int32_t(eye.y)), landmarks.node(0).position.x / 2, 2);
  }
}

TEST(SclPreCue, IsCutToThePicture) {
  for (const float threshold : {2.0f, 9.0f}) {
    kgp_SpatialGraph landmarks = face(74);
    // The centre of the face moves to x = 0 and half of the crop falls outside. Of the 62 columns
    // at threshold 2 remain 31, and of the 185 unscaled ones at threshold 9 remain 93.
    landmarks.translateAll({-256, 0, 0});
    const kbs_ObjectRef half = sclCreator(threshold).create(astronaut(), landmarks, 0);
    EXPECT_EQ(half.as<kvc_PreCue>().width(), threshold == 2 ? 31 : 93);
    // Now the face lies wholly beyond the right edge, which gives an empty picture and no fatal
    // error.
    landmarks.translateAll({2000, 0, 0});
    EXPECT_EQ(imageOf(sclCreator(threshold).create(astronaut(), landmarks, 0)).size(), 0);
  }
}

TEST(PreCueCreators, CutTheSameFaceFromAnyTwoLandmarksButNoneFromOne) {
  const kgp_SpatialGraph all = face(74, 15);
  const auto only = [&](std::initializer_list<int32_t> ids) {
    kgp_SpatialGraph graph;
    for (const int32_t id : ids) {
      kgp_SpatialNode& node = *graph.appendNode();
      node.id = id;
      node.position = all.node(all.indexOfId(id)).position;
    }
    return graph;
  };
  qpt_JpvPreCueCreator upright = jpvCreator();
  upright.upright = true;
  // The scl thresholds cover its three ways for a face 3.7 times too large: 0 resamples, 2 reduces
  // by 3, and 9 leaves the scale alone.
  for (const kbs_ObjectRef& held :
       {kbs_ObjectRef(jpvCreator()), kbs_ObjectRef(upright), kbs_ObjectRef(sclCreator(0)),
        kbs_ObjectRef(sclCreator(2)), kbs_ObjectRef(sclCreator(9))}) {
    const auto& creator = held.as<kvc_PreCueCreator>();
    const kim_ByteImage wanted = imageOf(creator.create(astronaut(), all, 0));
    for (const kgp_SpatialGraph& two : {only({0, 1}), only({0, 45})}) {
      const kim_ByteImage crop = imageOf(creator.create(astronaut(), two, 0));
      // Equal sizes are asserted first because rmsError reads both pictures with one index.
      ASSERT_EQ(std::pair(crop.width(), crop.height()), std::pair(wanted.width(), wanted.height()));
      EXPECT_LT(rmsError(crop, wanted), 2);
    }
    // One point fixes a position but neither scale nor roll.
    EXPECT_FATAL(creator.create(astronaut(), only({0}), 0));
  }
}

TEST(SclPreCue, KnowsItsSizeAndReadsTheFormWithoutASum) {
  qpt_SclPreCue cue;
  sclCreator(0).fill(astronaut(), face(40), 3, cue);
  const std::string blob = written(cue, ksm_BINARY);
  EXPECT_EQ(size_t(cue.blobSize), blob.size());
  qpt_SclPreCue other;
  sclCreator(0).fill(astronaut(), face(40), 4, other);
  // The two cues differ in their id alone, and that must be enough to change the hash.
  EXPECT_NE(other.hash, cue.hash);

  // Version 101 is stored as 65 00 00 00. Version 100 lacks the four bytes after it and the last
  // four of the blob, so both are cut out. Writing what was read must restore them exactly.
  const size_t version = blob.find(std::string("\x65\0\0\0", 4));
  std::string old = blob.substr(0, blob.size() - 4).erase(version + 4, 4);
  old[version] = 100;
  readFrom(old, other, ksm_BINARY);
  EXPECT_EQ(written(other, ksm_BINARY), blob);
  other.blobSize = INT32_MAX;  // a lie in the data that were read
  EXPECT_EQ(size_t(other.binarySize()), blob.size());
}

}  // namespace

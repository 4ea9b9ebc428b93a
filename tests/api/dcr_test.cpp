#include <gtest/gtest.h>
#include <idrel/face.h>
#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <string>
#include <vector>

#include "cue/id_cue.h"
#include "cue/make_cues.h"
#include "cue/pre_cue.h"
#include "detector/rotation.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "image/image_info.h"
#include "image/uv_byte_image.h"
#include "kernel/basic/value_objs.h"
#include "pipeline/common_dcr.h"
#include "support/children.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"
#include "support/temporary_file.h"
#include "tensor/rect.h"

namespace {

using Bytes = std::vector<unsigned char>;

Bytes imageOf(const qmx_DCR& record, qmx_ImageType type) {
  int width = 0, height = 0;
  Bytes pixels(size_t(record.imageSize(type, &width, &height)));
  EXPECT_EQ(pixels.size(), size_t(width * height * (type == qmx_RGB_BYTE_IMAGE ? 3 : 1)));
  record.getImage(type, nullptr, nullptr, pixels.data(), int(pixels.size()));
  return pixels;
}

Bytes blobOf(const qmx_DCR& record) {
  Bytes blob(100000);
  blob.resize(size_t(record.write(blob.data(), unsigned(blob.size()))));
  return blob;
}

TEST(Record, KeepsAPictureInGreyAndInColour) {
  const Bytes colours = {255, 0, 0, 0, 0, 255};
  qmx_DCR record;
  record.putImage(colours.data(), 2, 1, qmx_RGB_BYTE_IMAGE);
  EXPECT_TRUE(record.approved());
  EXPECT_EQ(imageOf(record, qmx_GRAY_BYTE_IMAGE), Bytes({76, 29}));
  // Saturated red doesn't fit into the stored form.
  EXPECT_EQ(imageOf(record, qmx_RGB_BYTE_IMAGE), Bytes({220, 17, 0, 0, 0, 255}));

  const Bytes greys = {1, 2, 3, 4, 5, 6};
  record.putGrayByteImage(greys.data(), 3, 2);
  EXPECT_EQ(imageOf(record, qmx_GRAY_BYTE_IMAGE), greys);
  EXPECT_EQ(imageOf(record, qmx_RGB_BYTE_IMAGE),
            Bytes({1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4, 4, 5, 5, 5, 6, 6, 6}));
  EXPECT_EQ(record.imageWidth(), 3);
  EXPECT_EQ(record.imageHeight(), 2);
  Bytes part(4);
  EXPECT_EQ(record.getGrayByteImage(part.data(), 4), 4u);
  EXPECT_EQ(part, Bytes({1, 2, 3, 4}));

  record.approved(false);
  record.putGrayByteImage(nullptr, 0, 5);
  EXPECT_TRUE(record.approved());
  EXPECT_EQ(imageOf(record, qmx_GRAY_BYTE_IMAGE), Bytes());
}

TEST(Record, DoesNotLendOldColoursToAnotherPicture) {
  qmx_DCR record;
  record.putImage("\xff\0\0\xff\0\0", 2, 1, qmx_RGB_BYTE_IMAGE);
  auto& picture = record.dcr().item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  picture.setSize(1, 1);
  picture(0, 0) = 7;
  EXPECT_EQ(imageOf(record, qmx_GRAY_BYTE_IMAGE), Bytes({7}));
  EXPECT_EQ(imageOf(record, qmx_RGB_BYTE_IMAGE), Bytes({7, 7, 7}));
}

TEST(Record, PutsAPictureInPlaceOfTheLastButNotOfOneThatWasPutAside) {
  qmx_DCR record;
  record.putGrayByteImage("\1\2", 2, 1);
  // A finder holds the picture until it hands out the face.
  const krt_TmplPtr<kbs_Object> held = record.dcr().object(kpi_MAIN_BYTE_IMAGE);
  const auto& grey = kbs_as<kim_ByteImage>(*held);
  const uint8_t* memory = grey.data();
  record.putGrayByteImage("\3\4", 2, 1);
  EXPECT_EQ(record.dcr().object(kpi_MAIN_BYTE_IMAGE), held.get());
  EXPECT_EQ(grey.data(), memory);
  EXPECT_EQ(grey(0, 0), 3);

  record.dcr().itemRef(kpi_MUG_SHOT).object = held;
  record.putGrayByteImage("\5\6", 2, 1);
  EXPECT_EQ(imageOf(record, qmx_GRAY_BYTE_IMAGE), Bytes({5, 6}));
  EXPECT_EQ(record.dcr().item<kim_ByteImage>(kpi_MUG_SHOT)(0, 0), 3);
}

TEST(Record, ReadsPicturesAlongTheSearchPath) {
  const TemporaryFile greyFile("grey.pgm", "P5 2 1 255\n\x10\x20");
  const TemporaryFile colourFile("colour.ppm", "P6 1 1 255\n\x10\x20\xff");
  ::setenv("KPL_PATH", ("/nowhere " + testing::TempDir()).c_str(), 1);
  qmx_DCR record;
  record.readGrayByteImage(greyFile.nameInFolder().c_str());
  EXPECT_EQ(imageOf(record, qmx_GRAY_BYTE_IMAGE), Bytes({0x10, 0x20}));
  EXPECT_EQ(record.imageID(), 0);
  record.readImage(colourFile.nameInFolder().c_str());
  const Bytes colour = imageOf(record, qmx_RGB_BYTE_IMAGE);
  EXPECT_NEAR(colour[0], 0x10, 1);
  EXPECT_NEAR(colour[2], 0xff, 1);
  ::unsetenv("KPL_PATH");
}

TEST(Record, SharesItsContentsButNotItsApproval) {
  qmx_DCR record;
  qmx_DCR sharing = record;
  qmx_DCR assigned;
  record >> assigned;
  record.putUserData("abc", 3);
  EXPECT_EQ(sharing.userDataSize(), 3u);
  EXPECT_TRUE(record.approved());
  EXPECT_FALSE(sharing.approved());

  qmx_DCR own;
  own.imageNr(4);
  const qmx_DCR earlier = own;
  own.copy(record);
  EXPECT_TRUE(own.approved());
  EXPECT_FATAL(own.imageNr());
  EXPECT_EQ(earlier.imageNr(), 4);
  EXPECT_EQ(earlier.userDataSize(), 0u);
  own.putUserData("xyz", 3);
  record.free();
  EXPECT_FALSE(record.approved());
  EXPECT_EQ(record.userDataSize(), 0u);
  char data[2];
  EXPECT_EQ(assigned.getUserData(data, 2), 2u);
  EXPECT_EQ(std::string(data, 2), "ab");
}

TEST(Record, KnowsWhereThePictureComesFrom) {
  qmx_DCR record;
  record.imageNr(4);
  EXPECT_EQ(record.imageNr(), 4);
  EXPECT_EQ(record.imageID(), 0);
  record.imageID(7);
  record.setAcquisitionTime(12.5);
  record.confidence(0.5f);
  EXPECT_EQ(record.imageID(), 7);
  EXPECT_EQ(record.acquisitionTime(), 12.5);
  EXPECT_EQ(record.confidence(), 0.5f);

  record.putImageTag("tag");
  char tag[6] = "?????";
  record.getImageTag(tag, 0);
  EXPECT_STREQ(tag, "?????");
  record.getImageTag(tag, 2);
  EXPECT_STREQ(tag, "ta???");
  record.getImageTag(tag, 5);
  EXPECT_EQ(std::string(tag, 6), std::string("tag\0\0\0", 6));
  record.putImageTag(nullptr);
  record.getImageTag(tag, 6);
  EXPECT_STREQ(tag, "");
}

TEST(Record, ShowsWhatModulesFound) {
  qmx_DCR record;
  EXPECT_EQ(record.numberOfNodes(), 0);
  float x = -1, y = -1, z = -1;
  EXPECT_FALSE(record.getNodePosition(3, &x, &y, &z));
  EXPECT_FALSE(record.getPoseAngles(&x, &y, &z));
  EXPECT_EQ(record.classConfidence(2), -1);

  auto& items = record.dcr();
  kgp_SpatialNode& node = *items.make<kgp_SpatialGraph>(kpi_FACADE_GRAPH).appendNode();
  node.id = 3;
  node.position = {1, 2, 4};
  EXPECT_EQ(record.numberOfNodes(), 1);
  EXPECT_EQ(record.nodeID(0), 3);
  EXPECT_EQ(record.nodeXPosition(0) + record.nodeYPosition(0) + record.nodeZPosition(0), 7);
  EXPECT_TRUE(record.getNodePosition(3, &x, nullptr, &z));
  EXPECT_EQ(x + z, 5);
  EXPECT_FALSE(record.getNodePosition(0, &x, &y, &z));

  items.make<kts_IntRect>(kpi_FACADE_BOUNDING_BOX).set(1, 2, 3, 4);
  float right, bottom;
  record.getBoundingBox(x, y, right, bottom);
  EXPECT_EQ(kts_FloatRect(x, y, right, bottom), kts_FloatRect(1, 2, 3, 4));
  items.make<kts_FloatRectObj>(kpi_FACADE_BOUNDING_BOX).rect.set(5, 6, 7, 8);
  record.getBoundingBox(nullptr, &y, nullptr, nullptr);
  EXPECT_EQ(y, 6);

  items.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).principalMat =
      qde_rotationFromAngles({10, 20, 30}, 1);
  EXPECT_TRUE(record.getPoseAngles(&x, &y, nullptr));
  EXPECT_NEAR(x, 10, 1e-3);
  EXPECT_NEAR(y, 20, 1e-3);
  auto& pose = items.make<kbs_FloatArr>(kpi_POSE_INFO);
  pose.append(1).append(2);
  EXPECT_FALSE(record.getPoseAngles(&x, &y, &z));
  EXPECT_NEAR(x, 10, 1e-3);
  pose.append(3);
  EXPECT_TRUE(record.getPoseAngles(&x, &y, &z));
  EXPECT_EQ(kts_Float3DVec(x, y, z), kts_Float3DVec(1, 2, 3));

  items.make<kbs_ObjectSet>(kpi_CLASS_INFO).set(2, kbs_FloatObj(0.75f));
  items.make<kbs_FloatObj>(kpi_AGE).value = 33;
  items.make<kbs_IntObj>(kpi_TRACK_ID).value = 9;
  EXPECT_EQ(record.classConfidence(2), 0.75f);
  EXPECT_EQ(record.age(), 33);
  EXPECT_EQ(record.trackID(), 9);
}

TEST(Record, TakesTwoOrThreePointsOfAFace) {
  qmx_DCR record;
  auto& graph = record.dcr().make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  record.setFaceCoordinates(10, 20, 50, 20, 30, 60);
  EXPECT_EQ(graph.nodeCount(), 3);
  EXPECT_EQ(graph.node(2).id, 45);
  graph.rawTag = "old";
  record.setFaceCoordinates(11, 20, 50, 20, 30, 60);
  EXPECT_EQ(graph.node(0).position.x, 11);
  EXPECT_TRUE(graph.rawTag == "");
  record.setFaceCoordinates(10, 20, 1e11f, 0, 30, 60);
  EXPECT_EQ(graph.nodeCount(), 2);
  EXPECT_EQ(graph.node(1).id, 45);
  EXPECT_FATAL(record.setFaceCoordinates(10, 20, 1e11f, 0, 0, std::nanf("")));
  record.setFaceCoordinates(10, 20, 50, 20, INFINITY, -INFINITY);
  EXPECT_EQ(graph.node(1).id, 1);
  EXPECT_FATAL(record.setFaceCoordinates(-INFINITY, 20, 50, 20, 30, 60));
  EXPECT_FATAL(record.setFaceCoordinates(10, 20, 50, 20, 30, -INFINITY));
}

TEST(Record, HandsOutTheTemplate) {
  const kvc_CompactCue cue = compactCue({1, 2, 3}, 8);
  const Template wanted = templateOf(cue);
  qmx_DCR record;
  EXPECT_EQ(record.templateSize(), 0u);
  record.dcr().itemRef(kpi_MAIN_VISUAL_CUE).setClone(cue);
  for (const bool wrapped : {false, true}) {
    if (wrapped) record.dcr().make<kvc_IdCue>(kpi_MAIN_VISUAL_CUE).cue.setClone(cue);
    ASSERT_EQ(record.templateSize(), 4 * wanted.size());
    Template words(wanted.size());
    EXPECT_EQ(record.getTemplate(words.data(), record.templateSize()), int(wanted.size()));
    EXPECT_EQ(words, wanted);
    EXPECT_FATAL(record.getTemplate(words.data(), record.templateSize() - 1));
  }
}

// A picture of 2 x 1 pixels.
struct SmallPreCue : kvc_PreCue {
  int32_t size = 10;

  int32_t binarySize() const override { return size; }
  int32_t id() const override { return 1; }
  int32_t width() const override { return 2; }
  int32_t height() const override { return 1; }
  bool hasImage() const override { return true; }
  using kvc_PreCue::image;
  void image(kim_ByteImage& out) const override {
    out.setSize(2, 1);
    out(0, 0) = 10;
    out(1, 0) = 20;
  }
  ksm_OutStream& write(ksm_OutStream& out) const override { return kbs_IntObj(5).write(out); }
};

TEST(Record, CarriesAPreTemplateThatStandsInForThePicture) {
  qmx_DCR record;
  EXPECT_EQ(record.preTemplateSize(), 0u);
  const auto preCue = krt_new<SmallPreCue>();
  record.dcr().itemRef(kpi_PRE_CUE).object = preCue;
  EXPECT_EQ(imageOf(record, qmx_GRAY_BYTE_IMAGE), Bytes({10, 20}));
  EXPECT_EQ(imageOf(record, qmx_RGB_BYTE_IMAGE), Bytes({10, 10, 10, 20, 20, 20}));

  Bytes blob(12);
  EXPECT_EQ(record.getPreTemplate(blob.data(), 12), 10u);
  EXPECT_FATAL(record.getPreTemplate(blob.data(), 9));
  preCue->size = 11;
  EXPECT_FATAL(record.getPreTemplate(blob.data(), 12));

  qmx_DCR other;
  other.putPreTemplate(blob.data(), 10);
  EXPECT_EQ(other.dcr().item<kbs_IntObj>(kpi_PRE_CUE).value, 5);
  EXPECT_FATAL(other.preTemplateSize());
  other.readPreTemplate(testPath("data/models/search_faces.txt").c_str());
  EXPECT_STREQ(other.dcr().findObject(kpi_PRE_CUE)->classId().name, "qcs_Exhaustive");
}

TEST(Record, TravelsAsAFileAndAsABlob) {
  const Bytes colours = {10, 20, 30, 200, 100, 50};
  qmx_DCR record;
  record.putImage(colours.data(), 2, 1, qmx_RGB_BYTE_IMAGE);
  record.putImageTag("tag");
  const Bytes blob = blobOf(record);
  const TemporaryFile file("record", "");
  record.write(file.path.c_str());
  EXPECT_EQ(readFile(file.path), std::string(blob.begin(), blob.end()));

  qmx_DCR fromBlob, fromFile;
  const qmx_DCR sharing = fromBlob;
  fromBlob.read(blob.data(), unsigned(blob.size()));
  fromFile.read(file.path.c_str());
  EXPECT_EQ(blobOf(fromBlob), blob);
  EXPECT_EQ(blobOf(fromFile), blob);
  EXPECT_EQ(imageOf(sharing, qmx_RGB_BYTE_IMAGE), imageOf(record, qmx_RGB_BYTE_IMAGE));
  EXPECT_FALSE(sharing.approved());

  Bytes exact(blob.size());
  EXPECT_EQ(record.write(exact.data(), unsigned(exact.size())), int(blob.size()));
  EXPECT_FATAL(record.write(exact.data(), unsigned(exact.size() - 1)));
}

// Nothing that fails may change what other handles see.
TEST(Record, StaysWholeWhenACallFails) {
  const Bytes greys = {1, 2, 3, 4, 5, 6};
  qmx_DCR record;
  record.putGrayByteImage(greys.data(), 3, 2);
  record.putUserData("abc", 3);
  record.dcr().make<kbs_IntObj>(kpi_PRE_CUE).value = 1;
  const Bytes whole = blobOf(record);
  Bytes lying = whole;
  const unsigned char width[] = {3, 0, 2, 0};
  const auto at = std::search(lying.begin(), lying.end(), std::begin(width), std::end(width));
  ASSERT_NE(at, lying.end());
  at[0] = at[2] = 0x30;
  at[1] = at[3] = 0x75;  // 30000 x 30000

  Bytes buffer(100);
  int w, h;
  const auto grey = qmx_GRAY_BYTE_IMAGE;
  const struct {
    const char* what;
    std::function<void(qmx_DCR&)> call;
  } cases[] = {
      {"cut record", [&](auto& r) { r.read(whole.data(), unsigned(whole.size() - 9)); }},
      {"lying record", [&](auto& r) { r.read(lying.data(), unsigned(lying.size())); }},
      {"empty record", [&](auto& r) { r.read(whole.data(), 0); }},
      {"no record", [&](auto& r) { r.read(nullptr, 10); }},
      {"no file", [&](auto& r) { r.read("/nowhere/record"); }},
      {"no file name", [&](auto& r) { r.read(nullptr); }},
      {"no picture file", [&](auto& r) { r.readImage("/nowhere/picture.ppm"); }},
      {"no pixels", [&](auto& r) { r.putGrayByteImage(nullptr, 3, 2); }},
      {"too many pixels", [&](auto& r) { r.putGrayByteImage(greys.data(), 65536, 65536); }},
      {"too many colours",
       [&](auto& r) { r.putImage(greys.data(), 40000, 40000, qmx_RGB_BYTE_IMAGE); }},
      {"negative size", [&](auto& r) { r.putGrayByteImage(greys.data(), unsigned(-1), 1); }},
      {"unknown type", [&](auto& r) { r.putImage(greys.data(), 1, 1, qmx_ImageType(3)); }},
      {"unknown type out", [&](auto& r) { r.imageSize(qmx_ImageType(0), &w, &h); }},
      {"small buffer", [&](auto& r) { r.getImage(grey, &w, &h, buffer.data(), 5); }},
      {"negative buffer", [&](auto& r) { r.getImage(grey, &w, &h, buffer.data(), -1); }},
      {"no buffer", [&](auto& r) { r.getImage(grey, &w, &h, nullptr, 6); }},
      {"cut pre-template", [&](auto& r) { r.putPreTemplate(whole.data(), 20); }},
      {"no user data", [&](auto& r) { r.putUserData(nullptr, 3); }},
      {"no landmark", [&](auto& r) { r.nodeID(0); }},
      {"no box", [&](auto& r) { r.getBoundingBox(nullptr, nullptr, nullptr, nullptr); }},
      {"no template", [&](auto& r) { r.getTemplate(buffer.data(), 100); }},
      {"no age", [&](auto& r) { r.age(); }},
  };
  inChildren(
      int(std::size(cases)),
      [&](int i) {
        const auto fail = [&](const char* how) {
          shared().fail(std::string(cases[i].what) + ": " + how);
        };
        qmx_DCR used = record;
        const auto before = ::mallinfo2();
        if (survives([&] { cases[i].call(used); })) fail("went through");
        const auto after = ::mallinfo2();
        // What a failed call allocated is never freed.
        if (after.hblkhd + after.uordblks > before.hblkhd + before.uordblks + 1000000)
          fail("large allocation");
        if (blobOf(record) != whole || blobOf(used) != whole) fail("record changed");
      },
      [&](int i) { return cases[i].what; });
}

}  // namespace

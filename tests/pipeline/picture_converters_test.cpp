/*
 * Runs the converters that tone down backgrounds, equalize histograms and crop pictures on a
 * synthetic scene. A converter takes its picture, picture info and landmarks from a record by id
 * and writes the results back, often under the same ids, so tests save a copy of the picture
 * beforehand where they compare. Flags in the picture info tell whether a step was done already,
 * and the action type decides whether it is repeated. Expected values follow from the ramp of the
 * scene and the face box in it.
 */
#include <gtest/gtest.h>

#include "geometry/cluster2d.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "image/float_image.h"
#include "image/image_info.h"
#include "image/uv_byte_image.h"
#include "kernel/runtime/messages.h"
#include "pipeline/affine_converter.h"
#include "pipeline/background_converter.h"
#include "pipeline/crop_converter.h"
#include "pipeline/histogram_converter.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

// A grey ramp with a face in (40, 40) to (80, 80).
struct Scene {
  kpi_CommonDCR record;

  Scene() {
    const auto image = krt_new<kim_ByteImage>(160, 120);
    for (int32_t y = 0; y < 120; ++y)
      for (int32_t x = 0; x < 160; ++x) (*image)(x, y) = uint8_t(x + y / 2);
    record.setImage(image);
    info().boundingBox.set(40, 40, 80, 80);
  }
  kim_ByteImage& image() { return record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE); }
  kim_ImageInfo& info() { return record.item<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO); }
  // The region cut out, in coordinates of the old picture. The item exists after a crop converter
  // has run.
  kts_FloatRect roi() { return record.item<kts_FloatRectObj>(kpi_MAIN_ROI).rect; }
};

kts_FloatPolygon box(float from, float to) {
  kts_FloatPolygon polygon(4);
  polygon[0] = {from, from};
  polygon[1] = {to, from};
  polygon[2] = {to, to};
  polygon[3] = {from, to};
  return polygon;
}

TEST(BackgroundConverter, TonesTheBackgroundDownOnce) {
  Scene scene;
  const kim_ByteImage before = scene.image();
  kpi_BckSupCnv converter;
  converter.imageSectionType = kpi_BOUNDING_BOX;
  converter.in(scene.record);
  const kim_ByteImage once = scene.image();
  EXPECT_TRUE(scene.info().backgroundSuppression);
  EXPECT_EQ(once(60, 60), before(60, 60));
  // The corners differ by 218 before and by less than 20 afterwards, while the face pixel above
  // keeps its value.
  EXPECT_LT(std::abs(once(159, 119) - once(0, 0)), 20);
  EXPECT_GT(std::abs(before(159, 119) - before(0, 0)), 200);

  // The flag in the picture info is set by now. Waiving leaves the picture alone, whereas
  // enforcing tones it down a second time.
  converter.actionType = kpi_WAIVE;
  converter.in(scene.record);
  EXPECT_TRUE(scene.image().equal(once));
  converter.actionType = kpi_ENFORCE;
  converter.in(scene.record);
  EXPECT_FALSE(scene.image().equal(once));

  Scene same;
  // The polygon has the corners of the face box, so the result must be the same to the pixel.
  same.info().boundingPolygon = box(40, 80);
  converter.imageSectionType = kpi_BOUNDING_POLYGON;
  converter.in(same.record);
  EXPECT_TRUE(same.image().equal(once));

  // Of the whole picture, the sub box is kept, and the face box does not count.
  Scene boxed, whole;
  boxed.info().boundingBox.set(20, 30, 120, 60);
  converter.imageSectionType = kpi_BOUNDING_BOX;
  converter.in(boxed.record);
  converter.imageSectionType = kpi_WHOLE_IMAGE;
  // Shares of 160 by 120 pixels: 0.125 * 160 = 20, 0.25 * 120 = 30, 0.75 * 160 = 120 and 0.5 * 120
  // = 60. This is the box set for the other scene.
  converter.subBoundingBox.set(0.125f, 0.25f, 0.75f, 0.5f);
  converter.in(whole.record);
  EXPECT_TRUE(whole.image().equal(boxed.image()));

  converter.imageSectionType = kpi_GRAPH_BOUNDING_BOX;
  EXPECT_FATAL(converter.in(scene.record));
}

TEST(BackgroundConverter, KeepsAnInputWhosePlaceItTakes) {
  Scene scene;
  const auto image = krt_new<kim_FloatImage>();
  image->assign(scene.image());
  // A float picture lies under the id that the byte picture is written to. The item has to be
  // exchanged for one of another type while its values are still needed as input.
  scene.record.itemRef(kpi_MAIN_BYTE_IMAGE).object = image;
  kpi_BckSupCnv converter;
  converter.imageSectionType = kpi_WHOLE_IMAGE;
  converter.in(scene.record);
  // The sub box covers the whole picture by default, so nothing is toned down and the pixel has
  // the 60 + 60 / 2 of the ramp.
  EXPECT_EQ(scene.image()(60, 60), 90);
}

TEST(HistogramConverter, SpreadsTheGreyValuesOnce) {
  Scene scene;
  // Leaves just two grey values close together, split where the ramp reaches 90. Both occur inside
  // the face box as well as outside.
  for (int32_t i = 0; i < scene.image().size(); ++i)
    scene.image().data()[i] = scene.image().data()[i] < 90 ? 100 : 110;
  const kim_ByteImage flat = scene.image();
  scene.info().boundingPolygon = box(40, 80);
  kpi_HstEquCnv converter;
  // The flag goes to an info item of its own, so that the one of the scene stays unset, as checked
  // below.
  converter.outImageInfoId = kpi_TEMP_IMAGE_INFO;
  for (const kpi_SectionType section : {kpi_BOUNDING_POLYGON, kpi_BOUNDING_BOX}) {
    // The converter writes in place, so each round needs the unspread picture again.
    scene.image() = flat;
    converter.imageSectionType = section;
    converter.in(scene.record);
    // Both corners lie outside the section. The table is made from the section but applied to the
    // whole picture.
    EXPECT_LT(scene.image()(0, 0), 150);
    EXPECT_EQ(scene.image()(159, 119), 255);
  }
  // Row y has 90 - y / 2 dark pixels. The last row and column stay out of the histogram.
  int32_t dark = 0;
  for (int32_t y = 0; y < 119; ++y) dark += 90 - y / 2;
  scene.image() = flat;
  converter.imageSectionType = kpi_WHOLE_IMAGE;
  converter.in(scene.record);
  // A grey value becomes its cumulated share of the pixels, scaled to 255. Here 7229 of 159 * 119
  // = 18921 pixels are dark, and 255 * 7229 / 18921 gives 97 in whole numbers.
  EXPECT_EQ(scene.image()(0, 0), 255 * dark / (159 * 119));
  EXPECT_EQ(scene.image()(159, 119), 255);
  EXPECT_FALSE(scene.info().histogramEqualization);
  EXPECT_TRUE(scene.record.item<kim_ImageInfo>(kpi_TEMP_IMAGE_INFO).histogramEqualization);

  scene.info().histogramEqualization = true;
  scene.info().id = 5;
  const kim_ByteImage before = scene.image();
  // The input is flagged as equalized, so falling back leaves the picture unchanged. The info is
  // still copied to the output id, which the 5 shows.
  converter.actionType = kpi_FALLBACK;
  converter.in(scene.record);
  EXPECT_TRUE(scene.image().equal(before));
  EXPECT_EQ(scene.record.item<kim_ImageInfo>(kpi_TEMP_IMAGE_INFO).id, 5);
}

TEST(CropConverter, MovesTheFaceAndItsLandmarksIntoANewPicture) {
  Scene scene;
  scene.info().boundingPolygon = kts_FloatPolygon(1);
  scene.info().boundingPolygon[0] = {60, 60};
  scene.record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).appendNode()->position = {60, 60, 1};
  scene.record.make<kge_Cluster2D>(kpi_MAIN_POI_CLUSTER).append({60, 60});
  kpi_CrpRszCnv converter;
  // The cluster ids are unused by default, and the points would then stay where they are.
  converter.inPoiClusterId = converter.outPoiClusterId = kpi_MAIN_POI_CLUSTER;
  converter.in(scene.record);
  // The face is 40 wide and shall take up 0.7 of the new picture: 40 / 0.7 = 57.1, centred on 60,
  // gives 31.4 to 88.6, widened to whole pixels.
  EXPECT_TRUE(scene.roi() == kts_FloatRect(31, 31, 89, 89));
  EXPECT_EQ(scene.image().width(), 128);
  EXPECT_NEAR(scene.image()(64, 64), 90, 1);
  // The region of 58 pixels is stretched to 128. The left edge of the face lies 40 - 31 = 9 pixels
  // inside it, and its centre 29 pixels, which lands on 29 * 128 / 58 = 64.
  EXPECT_NEAR(scene.info().boundingBox.vecMin.x, 9 * 128 / 58., 1e-4);
  EXPECT_NEAR(scene.info().boundingPolygon[0].y, 64, 1e-4);
  const auto& node = scene.record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).node(0);
  EXPECT_NEAR(node.position.x, 64, 1e-4);
  // Depth has no offset and is just scaled along with the picture.
  EXPECT_NEAR(node.position.z, 128 / 58., 1e-4);
  EXPECT_NEAR(scene.record.item<kge_Cluster2D>(kpi_MAIN_POI_CLUSTER)[0].x, 64, 1e-4);
}

std::string lastWarning;

TEST(CropConverter, ChoosesTheRegion) {
  // Without a usable graph the region falls back to the face box, and with an empty face box to
  // the whole picture. Landmarks from 10 to 24 span 14, and 14 / 0.7 = 20 around 17 gives 7 to 27.
  // Whole pictures are not enlarged by the ratio, but a locked aspect ratio makes 160 by 120 a
  // square that reaches from -20 to 140. Regions may thus lie partly outside the picture.
  const struct {
    const char* what;
    void (*prepare)(kpi_CrpRszCnv&, Scene&);
    kts_FloatRect roi;
  } cases[] = {
      {"next source",
       [](kpi_CrpRszCnv& c, Scene&) { c.imageSectionType = kpi_GRAPH_BOUNDING_BOX; },
       {31, 31, 89, 89}},
      {"landmarks",
       [](kpi_CrpRszCnv& c, Scene& s) {
         auto& graph = s.record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
         graph.appendNode()->position = {10, 10, 0};
         graph.appendNode()->position = {24, 24, 0};
         c.imageSectionType = kpi_GRAPH_BOUNDING_BOX;
       },
       {7, 7, 27, 27}},
      {"landmarks of a group",
       [](kpi_CrpRszCnv& c, Scene& s) {
         auto& graph = s.record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
         for (const float at : {10.f, 24.f, 90.f}) {
           kgp_SpatialNode& node = *graph.appendNode();
           node.position = {at, at, 0};
           // The node at 90 gets a group bit that the mask does not contain. Had it counted, the
           // region would be far larger than in the case before.
           node.groupBitField = at < 50 ? 1 : 2;
         }
         c.groupIdMask = 1;
         c.imageSectionType = kpi_GRAPH_BOUNDING_BOX;
       },
       {7, 7, 27, 27}},
      {"landmarks without nodes",
       [](kpi_CrpRszCnv& c, Scene& s) {
         s.record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
         c.imageSectionType = kpi_GRAPH_BOUNDING_BOX;
         // Cutting out takes the output size of 128 by 128 as the region, so 60 - 64 = -4 to 124,
         // and these shares have no effect.
         c.srcWidth = c.srcHeight = 0.1f;
         c.cropOnly = true;
       },
       {-4, -4, 124, 124}},
      {"shares of the picture around the face",
       [](kpi_CrpRszCnv& c, Scene&) {
         // The shares give 0.25 * 160 = 40 by 0.5 * 120 = 60 pixels. Divided by 0.7 this is 57.1
         // by 85.7 around the centre of the face, widened to whole pixels.
         c.srcWidth = 0.25f;
         c.srcHeight = 0.5f;
         c.lockAspectRatio = false;
       },
       {31, 17, 89, 103}},
      {"whole picture, made square",
       [](kpi_CrpRszCnv&, Scene& s) { s.info().boundingBox.set(0, 0, 0, 0); },
       {0, -20, 160, 140}},
      {"whole picture as it is",
       [](kpi_CrpRszCnv& c, Scene&) {
         c.imageSectionType = kpi_WHOLE_IMAGE;
         c.lockAspectRatio = false;
       },
       {0, 0, 160, 120}},
      {"cut out",
       [](kpi_CrpRszCnv& c, Scene&) {
         // No scaling takes place: the output size of 20 by 10 is laid around (60, 60).
         c.cropOnly = true;
         c.width = 20;
         c.height = 10;
       },
       {50, 55, 70, 65}},
      {"no height left",
       [](kpi_CrpRszCnv& c, Scene&) { c.subBoundingBox.set(0, 0.5f, 1, 0.5f); },
       {55, 55, 65, 65}},
  };
  krt_warningHandler = [](const char* text) { lastWarning = text; };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Scene scene;
    kpi_CrpRszCnv converter;
    c.prepare(converter, scene);
    converter.in(scene.record);
    EXPECT_EQ(written(scene.roi()), written(c.roi));
    EXPECT_EQ(scene.image().width(), converter.width);
  }
  krt_warningHandler = nullptr;
  // The last case raises this: a sub box from 0.5 to 0.5 has no height, and the region becomes 10
  // by 10 pixels around its centre.
  EXPECT_EQ(lastWarning, "kpi_CrpRszCnv::inProcess(): height of region of interest is zero");

  Scene scene;
  kpi_CrpRszCnv converter;
  converter.imageSectionType = kpi_GRAPH_BOUNDING_BOX;
  // Without the fallback, a record that has no landmarks is an error and not a reason to try the
  // next source.
  converter.actionType = kpi_ENFORCE;
  EXPECT_FATAL(converter.in(scene.record));
  converter = kpi_CrpRszCnv();
  converter.objectSizeRatio = 0;
  EXPECT_FATAL(converter.in(scene.record));
  // A valid ratio again, so that the height of 0 alone causes the next failure.
  converter.objectSizeRatio = 1;
  converter.height = 0;
  EXPECT_FATAL(converter.in(scene.record));
}

TEST(CropConverter, TonesDownWhatLiesOutsideThePicture) {
  const struct {
    kts_FloatRect face;
    int32_t x, y;  // outside; opposite lies the picture
  } cases[] = {{{-20, 40, 20, 80}, 0, 64},
               {{40, -20, 80, 20}, 64, 0},
               {{140, 40, 180, 80}, 127, 64},
               {{40, 100, 80, 140}, 64, 127}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.x << ", " << c.y);
    Scene scene;
    scene.image().fill(0);  // the border would be repeated
    // Keeps a dark frame one pixel wide. Merely repeating the edge outwards would give 0 outside,
    // and the check for more than 50 would fail.
    for (int32_t y = 1; y < 119; ++y)
      for (int32_t x = 1; x < 159; ++x) scene.image()(x, y) = 200;
    scene.info().boundingBox = c.face;
    kpi_CrpRszCnv converter;
    converter.in(scene.record);
    EXPECT_GT(scene.image()(c.x, c.y), 50);
    // Looks at the point mirrored about the middle, 64. The maximum with 1 keeps a coordinate of 0
    // from becoming 128, one past the last pixel.
    EXPECT_EQ(scene.image()(128 - std::max(c.x, 1), 128 - std::max(c.y, 1)), 200);
  }
}

TEST(PictureConverters, KeepTheirTextForms) {
  // The base class part, common to the three converters with their default settings.
  const std::string head =
      " \nkpi_Module version =    2.01 \nmodule id =             0\nprocess approved only = true\n";
  kpi_CrpRszCnv crop;
  expectForm("kpi_CrpRszCnv" + head +
                 "kpi_CrpRszCnv version = 2.03 \n"
                 "action type =           kpi_FALLBACK\n"
                 "image section type =    kpi_BOUNDING_BOX\n"
                 "group id mask =         0XFFFFFFFF\n"
                 "sub bounding box:\n"
                 "vecMin = ( 0, 0 ) vecMax = ( 1, 1 ) \n"
                 "width =              128\n"
                 "height =             128\n"
                 "object size ratio =  0.7\n"
                 "in image id =        kpi_MAIN_BYTE_IMAGE\n"
                 "in image info id =   kpi_MAIN_IMAGE_INFO\n"
                 "in graph id =        kpi_MAIN_SPATIAL_GRAPH\n"
                 "in poi cluster id =  kpi_UNUSED\n"
                 "out image id =       kpi_MAIN_BYTE_IMAGE\n"
                 "out image info id =  kpi_MAIN_IMAGE_INFO\n"
                 "out graph id =       kpi_MAIN_SPATIAL_GRAPH\n"
                 "out poi cluster id = kpi_UNUSED\n"
                 "lock aspect ratio =  true\n"
                 "src width =  0\n"
                 "src height = 0\n"
                 "crop only =          false\n"
                 "#### END OF kpi_CrpRszCnv ####\n",
             crop);
  // Values other than the defaults, to see what reading a form without these entries does to them.
  crop.lockAspectRatio = false;
  crop.srcWidth = 3;
  readFrom(
      "kpi_CrpRszCnv kpi_CrpRszCnv version = 2.00 action type = Waive image section type = "
      "WholeImage "
      "group id mask = 1 sub bounding box: vecMin = ( 0, 0 ) vecMax = ( 1, 1 ) width = 3 height = "
      "4 "
      "object size ratio = 1 in image id = MainImage in image info id = MainImageInfo "
      "in graph id = Unused out image id = MainImage out image info id = Unused out graph id = "
      "Unused",
      crop);
  // The form read has no line for the lock, which goes back to true. srcWidth is 3 afterwards as
  // before.
  EXPECT_TRUE(crop.lockAspectRatio);
  EXPECT_EQ(crop.srcWidth, 3);
  EXPECT_EQ(crop.height, 4);

  kpi_BckSupCnv background;
  expectForm("kpi_BckSupCnv" + head +
                 "kpi_BckSupCnv version = 2.00 \n"
                 "action type =        kpi_ENFORCE\n"
                 "image section type = kpi_BOUNDING_POLYGON\n"
                 "background suppression:\n"
                 "kim_ToneDownBckSpp 1.00 tone decrease factor per pixel = 0.8\n"
                 "pixel average type = PixelAvgBackground\n"
                 "\n"
                 "in image id =       kpi_MAIN_BYTE_IMAGE\n"
                 "in image info id =  kpi_MAIN_IMAGE_INFO\n"
                 "out image id =      kpi_MAIN_BYTE_IMAGE\n"
                 "out image info id = kpi_MAIN_IMAGE_INFO\n"
                 "sub bounding box:\n"
                 "vecMin = ( 0, 0 ) vecMax = ( 1, 1 ) \n"
                 "#### END OF kpi_BckSupCnv ####\n",
             background);
  kpi_HstEquCnv histogram;
  expectForm("kpi_HstEquCnv" + head +
                 "kpi_HstEquCnv version = 2.00 \n"
                 "action type =           kpi_ENFORCE\n"
                 "image section type =    kpi_BOUNDING_BOX\n"
                 "in image id =           kpi_MAIN_BYTE_IMAGE\n"
                 "in image info id =      kpi_MAIN_IMAGE_INFO\n"
                 "out image id =          kpi_MAIN_BYTE_IMAGE\n"
                 "out image info id =     kpi_MAIN_IMAGE_INFO\n"
                 "histogram equalization:\n"
                 "kim_HistEqualization 1.00 \n"
                 "#### END OF kpi_HstEquCnv ####\n",
             histogram);
}

TEST(PictureConverters, DropColoursThatWouldBeTakenForThoseOfTheNewPicture) {
  // Colours are stored apart from the grey picture and would be taken for those of the new main
  // picture if they had its size, 40 by 30. They must go whenever the main picture is replaced and
  // the sizes agree. Colours 160 wide cannot be mistaken and stay, as they do when the output is a
  // separate picture.
  const struct {
    const char* what;
    kpi_ObjectId out;
    bool underBothIds;
    int32_t colourWidth;
    bool kept;
  } cases[] = {
      {"another picture", kpi_TEMP_IMAGE, false, 40, true},
      {"the main one", kpi_MAIN_BYTE_IMAGE, false, 40, false},
      {"the main one under another id", kpi_TEMP_IMAGE, true, 40, false},
      {"one of another size", kpi_MAIN_BYTE_IMAGE, false, 160, true},
  };
  for (const auto& c : cases) {
    kpi_CrpRszCnv crop;
    crop.outImageId = c.out;
    kpi_AltCnv align;
    align.srcObjIds.append(kpi_MAIN_BYTE_IMAGE);
    align.dstObjIds.append(c.out);
    crop.width = align.width = 40;
    crop.height = align.height = 30;
    for (kpi_Module* converter : std::initializer_list<kpi_Module*>{&crop, &align}) {
      Scene scene;
      // Both ids now refer to one and the same picture, so writing to the temporary id changes the
      // main picture too.
      if (c.underBothIds) scene.record.itemRef(kpi_TEMP_IMAGE).object = &scene.image();
      scene.record.make<kim_UVByteImage>(kpi_MAIN_UV_IMAGE).setSize(c.colourWidth, 30);
      converter->in(scene.record);
      EXPECT_EQ(scene.record.items().contains(kpi_MAIN_UV_IMAGE), c.kept)
          << converter->classId().name << ", " << c.what;
    }
  }
}

TEST(PictureConverters, HandOnAPictureThatNeedsNothing) {
  kpi_BckSupCnv background;
  kpi_HstEquCnv histogram;
  background.outImageId = histogram.outImageId = kpi_TEMP_IMAGE;
  // Together with the flags set below this leaves nothing to do. The picture must nevertheless
  // appear under the output id, since later steps look for it there.
  background.actionType = histogram.actionType = kpi_WAIVE;
  for (kpi_Module* converter : std::initializer_list<kpi_Module*>{&background, &histogram}) {
    Scene scene;
    scene.info().backgroundSuppression = scene.info().histogramEqualization = true;
    converter->in(scene.record);
    EXPECT_TRUE(scene.record.item<kim_ByteImage>(kpi_TEMP_IMAGE).equal(scene.image()))
        << converter->classId().name;
  }
}

TEST(PictureConverters, RefuseOneItemForBothOutputs) {
  Scene scene;
  kpi_HstEquCnv histogram;
  // An id holds a single object, so picture and info would displace each other. The converters end
  // fatally instead.
  histogram.outImageInfoId = histogram.outImageId;
  EXPECT_FATAL(histogram.in(scene.record));
  kpi_BckSupCnv background;
  background.outImageInfoId = background.outImageId;
  EXPECT_FATAL(background.in(scene.record));
}

}  // namespace

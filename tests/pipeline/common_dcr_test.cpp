/*
 * Checks a record that holds objects under numeric ids and is handed along a pipeline. Plain
 * copies share one set of items, so a change through one shows in the others; deepCopy, clear and
 * a failed read must not disturb the other holders. Typed accessors look for a fact in its own
 * item and then in the image information, and end in a fatal error when it is missing or of the
 * wrong class. Setting or copying a picture also removes items that belonged to the old one. The
 * later tests cover the written forms, records with earlier ids, damaged streams and the names of
 * ids and modes.
 */
#include "pipeline/common_dcr.h"

#include <gtest/gtest.h>

#include <thread>

#include "cue/id_cue.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "image/image_info.h"
#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"
#include "image/uv_byte_image.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/basic/string_list.h"
#include "kernel/basic/value_objs.h"
#include "pipeline/pipeline_enums.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

// Puts an integer under any id, even one where the record expects another class, which the tests
// of refusal rely on.
kbs_IntObj& number(kpi_CommonDCR& record, int32_t id, int32_t value) {
  auto& item = record.make<kbs_IntObj>(id);
  item.value = value;
  return item;
}

TEST(CommonDCR, CopiesShareItemsAndDeepCopiesDoNot) {
  kpi_CommonDCR record;
  number(record, kpi_IMAGE_ID, 1);
  kpi_CommonDCR sharing = record;
  // The copy shares the set itself and not just the objects in it, so an item added through one
  // record appears in the other.
  number(sharing, kpi_TRACK_ID, 2);
  EXPECT_EQ(record.trackId(), 2);

  number(record, kpi_TEMP_IMAGE, 3);
  number(record, kpi_TEMPORARY_TYPES, 4);
  kpi_CommonDCR own;
  number(own, kpi_AGE, 5);
  // A deep copy adds to what the target holds: kpi_AGE stays although the source lacks it.
  // Temporary items are left behind, and here so is the item under kpi_TEMPORARY_TYPES itself.
  own.deepCopy(record);
  number(own, kpi_IMAGE_ID, 6);
  EXPECT_EQ(record.imageId(), 1);
  EXPECT_EQ(own.trackId(), 2);
  EXPECT_TRUE(own.items().contains(kpi_AGE));
  EXPECT_FALSE(own.items().contains(kpi_TEMP_IMAGE));
  EXPECT_FALSE(own.items().contains(kpi_TEMPORARY_TYPES));

  // Both records hold the same set at this point. The target must still end up with objects of its
  // own, or the 7 written next would show in the source.
  sharing.deepCopy(record);  // which has its items
  number(sharing, kpi_IMAGE_ID, 7);
  EXPECT_EQ(record.imageId(), 1);

  sharing = record;
  record.setApproved(true);
  // clear lets go of the shared set without emptying it, so the other record keeps its items. It
  // also resets the status, and with it the approval.
  record.clear();
  EXPECT_FALSE(record.approved());
  EXPECT_EQ(record.items().size(), 0);
  EXPECT_EQ(sharing.imageId(), 1);
}

TEST(CommonDCR, FindsFactsInTheItemOrTheImageInformation) {
  kpi_CommonDCR record;
  EXPECT_FALSE(record.hasConfidence());
  EXPECT_FATAL(record.confidence());
  EXPECT_FATAL(record.imageId());

  // With no item of their own, the id, confidence and tag come from the image information.
  auto& info = record.make<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO);
  info.id = 3;
  info.confidence = 0.25;
  info.imageTag = "a";
  EXPECT_EQ(record.imageId(), 3);
  EXPECT_EQ(record.confidence(), 0.25f);
  EXPECT_TRUE(record.imageTag() == "a");

  // An item of its own goes before the image information, which still says 0.25.
  record.make<kbs_FloatObj>(kpi_CONFIDENCE).value = 0.5f;
  EXPECT_EQ(record.confidence(), 0.5f);
  auto& cue = record.make<kvc_IdCue>(kpi_MAIN_VISUAL_CUE);
  // The id is kept in more than one place, and the setter has to bring the information and the
  // visual cue into line with it.
  record.setImageId(7);
  record.setImageTag("b");
  EXPECT_EQ(info.id, 7);
  EXPECT_EQ(cue.id, 7);
  EXPECT_TRUE(info.imageTag == "b" && record.imageTag() == "b");

  // Class confidences answer -1 both when there is no class information and when the class is not
  // in it; neither is fatal, unlike a missing confidence.
  EXPECT_EQ(record.classConfidence(4), -1);
  auto& classes = record.make<kbs_ObjectSet>(kpi_CLASS_INFO);
  classes.insert(4).object = krt_new<kbs_FloatObj>(0.75f);
  EXPECT_EQ(record.classConfidence(4), 0.75f);
  EXPECT_EQ(record.classConfidence(5), -1);
}

TEST(CommonDCR, RefusesItemsOfAnotherClass) {
  kpi_CommonDCR record;
  number(record, kpi_CONFIDENCE, 1);
  EXPECT_FATAL(record.confidence());
  EXPECT_FATAL(record.item<kim_ByteImage>(kpi_CONFIDENCE));
  // An id can be present with an empty reference. find then gives null, object is fatal, and make
  // fills the place with a new object.
  record.itemRef(kpi_CONFIDENCE).clear();  // there, but empty
  EXPECT_EQ(record.find<kbs_FloatObj>(kpi_CONFIDENCE), nullptr);
  EXPECT_FATAL(record.object(kpi_CONFIDENCE));
  EXPECT_FATAL(record.itemRef(kpi_UNUSED));
  EXPECT_EQ(record.make<kbs_FloatObj>(kpi_CONFIDENCE).value, 0);
}

// The count returned is the smaller of the buffer's size and the data's. No terminator is added:
// after two bytes are copied, the z from before is still there. Storing user data also approves
// the record.
TEST(CommonDCR, CopiesUserDataAsFarAsItFits) {
  kpi_CommonDCR record;
  char buffer[4] = "xyz";
  EXPECT_EQ(record.getUserData(buffer, 4), 0u);
  record.setUserData("ab", 2);
  EXPECT_TRUE(record.approved());
  EXPECT_EQ(record.getUserData(buffer, 1), 1u);
  EXPECT_STREQ(buffer, "ayz");
  EXPECT_EQ(record.getUserData(buffer, 4), 2u);
  EXPECT_STREQ(buffer, "abz");
}

TEST(CommonDCR, TakesGreyPictures) {
  kpi_CommonDCR record;
  record.make<kim_UVByteImage>(kpi_MAIN_UV_IMAGE);
  auto& info = record.make<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO);
  // These flags describe what was done to the old picture, so setImage has to reset them.
  info.backgroundSuppression = info.histogramEqualization = true;
  const auto image = krt_new<kim_ByteImage>(3, 2);
  image->fill(9);
  // setImage keeps the caller's object, while setImageCopy below makes one of its own. Either way
  // the colours of an earlier picture must go, as a grey picture brings none.
  record.setImage(image);
  EXPECT_EQ(record.object(kpi_MAIN_BYTE_IMAGE), image.get());
  EXPECT_FALSE(record.items().contains(kpi_MAIN_UV_IMAGE));
  EXPECT_TRUE(record.approved());
  EXPECT_EQ(record.imageId(), 0);
  EXPECT_FALSE(info.backgroundSuppression || info.histogramEqualization);

  record.setImageCopy(*image);
  EXPECT_NE(record.object(kpi_MAIN_BYTE_IMAGE), image.get());
  EXPECT_TRUE(record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE).equal(*image));
  // Colours without a grey plane are not a picture.
  EXPECT_FATAL(record.setImageCopy(kim_UVByteImage()));
}

TEST(CommonDCR, ACopyDropsColoursAndPoseOfThePictureAndFaceThatItReplaces) {
  kpi_CommonDCR record, copy;
  copy.make<kim_UVByteImage>(kpi_MAIN_UV_IMAGE);
  copy.make<kbs_FloatArr>(kpi_POSE_INFO);
  // The source has neither picture nor graph, so nothing is replaced and both items stay.
  copy.deepCopy(record);
  EXPECT_EQ(copy.items().size(), 2);
  record.make<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  // Now a picture and a graph arrive without colours or pose. The old colours belonged to the old
  // picture and the old pose to the old face, so both are dropped and just the source's ids
  // remain.
  copy.deepCopy(record);
  EXPECT_EQ(copy.items().ids(), record.items().ids());
}

TEST(CommonDCR, TakesColourPicturesAsAGreyOneAndItsColours) {
  const auto rgb = krt_new<kim_RGBByteImage>(4, 2);
  rgb->fill({255, 0, 0});
  kpi_CommonDCR record;
  record.setImage(rgb);
  // Pure red has a brightness of 0.299 * 255, which is 76 as a whole number.
  EXPECT_EQ(record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE)(0, 0), 76);
  EXPECT_GT(record.item<kim_UVByteImage>(kpi_MAIN_UV_IMAGE)(0, 0).v, 200);

  const auto planes = krt_new<kim_SegmLCByteImage>(*rgb);
  record.setImage(planes);
  // An image that already has separate planes is not converted: the record refers to the planes
  // inside it, so a change to that image shows in the record.
  EXPECT_EQ(record.object(kpi_MAIN_BYTE_IMAGE), &planes->y());
  EXPECT_EQ(record.object(kpi_MAIN_UV_IMAGE), &planes->uv());
  record.setImageCopy(*planes);
  EXPECT_NE(record.object(kpi_MAIN_UV_IMAGE), &planes->uv());
}

TEST(CommonDCR, ACopyHasTheColoursAndThePoseWhateverItHeldBefore) {
  kim_RGBByteImage red(4, 2);
  red.fill({255, 0, 0});
  kpi_CommonDCR record, copy;
  record.setImageCopy(red);
  record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  record.make<kbs_FloatArr>(kpi_POSE_INFO);
  // Each width sets what the next round finds in the target: colours of the same size, larger,
  // then smaller. The 0 ends the series. Pixel (3, 1) is the last of a 4 by 2 image, so it can be
  // read only if the size was taken over as well.
  for (const int32_t widthOfNext : {4, 7, 1, 0}) {
    copy.deepCopy(record);
    ASSERT_EQ(copy.items().ids(), record.items().ids());
    EXPECT_GT(copy.item<kim_UVByteImage>(kpi_MAIN_UV_IMAGE)(3, 1).v, 200);
    if (widthOfNext > 0) copy.setImageCopy(kim_RGBByteImage(widthOfNext, 2));
  }
}

// 45073 is 0xb011, the image id, and 45568 is 0xb200, kpi_TEMPORARY_TYPES. Unlike deepCopy,
// writing keeps the item with that first temporary id and leaves out only the temporary image. The
// record itself still has its three items afterwards.
TEST(CommonDCR, WritesWhatIsNotTemporary) {
  kpi_CommonDCR record;
  number(record, kpi_IMAGE_ID, 1);
  number(record, kpi_TEMPORARY_TYPES, 2);
  number(record, kpi_TEMP_IMAGE, 3);
  record.setStatusWord(0);  // the flag of the present form is written all the same
  EXPECT_EQ(written(record),
            "kpi_CommonDCR status = 0X1000000\n"
            "kbs_ObjectSet id = 45073\nkbs_ObjectRef to kbs_IntObj 1 \n"
            "id = 45568\nkbs_ObjectRef to kbs_IntObj 2 \nend_of_list\n");
  EXPECT_EQ(record.items().size(), 3);

  // The two records share a set, so what is read into one is seen through the other.
  kpi_CommonDCR sharing, back = sharing;
  readFrom(written(record, ksm_BINARY), back, ksm_BINARY);
  EXPECT_EQ(sharing.imageId(), 1);
  EXPECT_EQ(sharing.items().size(), 2);
}

// A record whose status lacks the flag of the present form.
std::string legacyRecord(int32_t mode) {
  kbs_ObjectSet items;
  items.create(0x0100, kbs_IntObj::descriptor());
  auto& image = static_cast<kim_ByteImage&>(*items.create(0x0101, kim_ByteImage::descriptor()));
  image.setSize(2, 2);
  auto& graph =
      static_cast<kgp_SpatialGraph&>(*items.create(0x0400, kgp_SpatialGraph::descriptor()));
  graph.appendNode()->position = {1, 2, 0};
  graph.appendNode()->position = {5, 4, 0};
  static_cast<kim_ImageInfo&>(*items.create(0x0b00, kim_ImageInfo::descriptor())).id = 8;
  items.create(0x1a28, kbs_IntObj::descriptor());
  // The head is what remains of an empty record's form once the empty set at its end is cut off.
  // Its status is then replaced, and the items with the earlier ids follow.
  const std::string record = written(kpi_CommonDCR(), mode);
  const std::string empty = written(kbs_ObjectSet(), mode);
  std::string head = record.substr(0, record.size() - empty.size());
  // In text the status 0X1000000 takes nine characters; in binary it is the last four bytes,
  // lowest first. The length is given because the bytes begin with zeros, which would end the
  // string.
  if (mode == ksm_TEXT)
    head.replace(head.find("0X"), 9, "0X80000000");
  else
    head.replace(head.size() - 4, 4, std::string("\0\0\0\x80", 4));
  return head + written(items, mode);
}

TEST(CommonDCR, ReadsEarlierRecords) {
  kpi_CommonDCR record;
  readFrom(legacyRecord(ksm_BINARY), record, ksm_BINARY);
  EXPECT_TRUE(record.approved());
  // The approval bit 0x80000000 is kept, and reading adds the flag 0x01000000 of the present form.
  EXPECT_EQ(record.statusWord().word, 0x81000000);
  EXPECT_EQ(record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE).width(), 2);
  EXPECT_TRUE(record.items().contains(kpi_TEMP_ALT));
  // The 8 was stored only in the image information, so reading takes the id out into an item of
  // its own.
  EXPECT_EQ(record.item<kbs_IntObj>(kpi_IMAGE_ID).value, 8);
  EXPECT_TRUE(record.items().contains(kpi_IMAGE_TAG));
  EXPECT_EQ(record.item<kgp_SpatialGraph>(kpi_FACADE_GRAPH).nodeCount(), 2);
  // The box spans the two nodes at (1, 2) and (5, 4).
  EXPECT_TRUE(*record.facadeBoundingBox() == kts_FloatRect(1, 2, 5, 4));

  readFrom(legacyRecord(ksm_TEXT), record);
  // From text the earlier ids are kept as they are, five items in all; only the status is brought
  // up to date.
  EXPECT_EQ(record.items().size(), 5);
  EXPECT_TRUE(record.items().contains(0x0101));
  EXPECT_EQ(record.statusWord().word, 0x81000000);

  // An earlier id with no counterpart is fatal rather than dropped.
  kbs_ObjectSet unknown;
  unknown.insert(0x0102);
  EXPECT_FATAL(kpi_mapLegacyObjectId(unknown));
}

TEST(CommonDCR, KeepsSharedItemsWhenAStreamIsDamaged) {
  // The two records share a set that must still hold just the id 1 after the failed read, so items
  // from a stream may not enter it before the whole stream has been read.
  kpi_CommonDCR record, sharing = record;
  number(record, kpi_IMAGE_ID, 1);
  kpi_CommonDCR other;
  number(other, kpi_IMAGE_ID, 2);
  number(other, kpi_AGE, 3);
  std::string bytes = written(other, ksm_BINARY);
  bytes.pop_back();
  const auto readOnAThread = [&] {  // which alone ends
    // The fatal error is to end only the reading thread, so that the shared items can be looked at
    // afterwards. All this runs in the child process of EXPECT_EXIT, so the result can reach the
    // test only as the exit code.
    throw_handling_thread_and_syncronized = 1;
    std::thread([&] { readFrom(bytes, record, ksm_BINARY); }).join();
    std::exit(idrel_error_status == 1 && sharing.imageId() == 1 && sharing.items().size() == 1 ? 0
                                                                                               : 1);
  };
  EXPECT_EXIT(readOnAThread(), testing::ExitedWithCode(0), "fatal error");
}

TEST(CommonDCR, RefusesAnImageThatIsLargerThanTheRecord) {
  kpi_CommonDCR record;
  record.setImageCopy(kim_ByteImage(2, 2));
  // The image's place in the record is found by writing an equal image alone and searching for its
  // bytes. Its size is stored as two 16-bit numbers, which are overwritten.
  std::string bytes = written(record, ksm_BINARY);
  const std::string image = written(kim_ByteImage(2, 2), ksm_BINARY);
  const size_t at = bytes.find(image);
  ASSERT_NE(at, std::string::npos);
  // 30000 by 30000 asks for 900 million pixels where the record has four, so the size must be
  // checked against what the stream holds.
  const int16_t size[] = {30000, 30000};
  const size_t sizeAt = image.find(std::string("\2\0\2\0", 4));
  ASSERT_NE(sizeAt, std::string::npos);
  std::memcpy(&bytes[at + sizeAt], size, sizeof size);
  EXPECT_FATAL(readFrom(bytes, record, ksm_BINARY));
}

// An id may have several names but is written under one: 0xb015 is read as kpi_FACE_POSE_INFO and
// named kpi_POSE_INFO. Case matters, and a number without a name is fatal.
TEST(ObjectId, HasNamesAndAliases) {
  const struct {
    const char* name;
    int32_t id;
  } cases[] = {{"kpi_MAIN_BYTE_IMAGE", 0xb001},
               {"MainImage", 0xb001},
               {"MainByteImage", 0xb001},
               {"kpi_FACE_POSE_INFO", 0xb015},
               {"kpi_AGE", 0xb01b},
               {"kpi_TEMPORARY_TYPES", 0xb200},
               {"TempAlt", 0xb217},
               {"kpi_DISP_COR_DATA", 0xb224}};
  for (const auto& c : cases) EXPECT_EQ(kpi_objectIdFromName(c.name), c.id) << c.name;
  EXPECT_STREQ(kpi_objectIdName(0xb015), "kpi_POSE_INFO");
  for (const char* name : {"", "mainimage", "MainUvImage"})
    EXPECT_FATAL(kpi_objectIdFromName(name));
  EXPECT_FATAL(kpi_objectIdName(0xb01c));
}

TEST(PipelineEnums, StandAloneByNameOrNumber) {
  const struct {
    const char* name;
    const char* alias;
    int32_t value;
    ksm_OutStream& (*write)(ksm_OutStream&, int32_t);
    ksm_InStream& (*read)(ksm_InStream&, int32_t&);
  } cases[] = {
      {"kpi_SELECT_FIRST_APPROVAL", "SelectFirstApproval", 3, kpi_writeListMode, kpi_readListMode},
      {"kpi_FALLBACK", "Fallback", 3, kpi_writeActionType, kpi_readActionType},
      {"kpi_POI_BOUNDING_BOX", "PoiBoundingBox", 6, kpi_writeSectionType, kpi_readSectionType},
      {"kpi_FLX_MOMENTUM", "FlxMomentum", 2, kpi_writeMomentumMode, kpi_readMomentumMode},
      {"kpi_LINEAR_RANSAC", "LinearRansac", 1, kpi_writePoseEstMode, kpi_readPoseEstMode},
  };
  // Each mode is written under its full name and read under either name. 7 is past the end of all
  // five lists, whose highest value here is 6.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto textOf = [&](int32_t value) {
      ksm_MemOutStream out(ksm_TEXT);
      c.write(out, value);
      return std::string(reinterpret_cast<const char*>(out.data()), size_t(out.size()));
    };
    const auto valueOf = [&](const std::string& text) {
      ksm_MemInStream in(text.data(), text.size(), ksm_TEXT);
      int32_t value = -1;
      c.read(in, value);
      return value;
    };
    EXPECT_EQ(textOf(c.value), c.name);
    EXPECT_EQ(valueOf(c.name), c.value);
    EXPECT_EQ(valueOf(c.alias), c.value);
    EXPECT_FATAL(textOf(7));
    EXPECT_FATAL(valueOf(""));
  }
  EXPECT_STREQ(kpi_graphInsertModeName(5), "kpi_REPOSITION_GRAPH");
  EXPECT_STREQ(kpi_scanModeName(16), "kpi_SCAN_CUE_GRAPH_MATCH_ARR");
}

}  // namespace

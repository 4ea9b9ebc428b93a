/*
 * Checks what image classes have in common, such as creation by type code, reading through a
 * pointer, buffer sizes, equality and copying, and then the record kim_ImageInfo. The image tests
 * call the shared interface on small images and expect fatal errors for unsuitable classes or
 * sizes. The record is written to a memory stream or string, read back and compared, so its
 * equality has to notice changed fields for the round trip to mean anything.
 */
#include "image/image_info.h"
#include "image/image_ptr.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "pixels.h"
#include "support/expect_fatal.h"

TEST(Image, IsMadeByTypeCode) {
  kim_ImagePtr image;
  for (const int32_t type :
       {kim_BYTE_IMAGE, kim_FLOAT_IMAGE, kim_COMPLEX_IMAGE, kim_ABS_PHASE_IMAGE, kim_RGB_BYTE_IMAGE,
        kim_SEGM_LC_BYTE_IMAGE, kim_INT_IMAGE, kim_SHORT_IMAGE}) {
    image.createByType(type);
    EXPECT_EQ(image->type(), type);
  }
  // A chroma image has a type code of its own, yet none can be made from it.
  EXPECT_FATAL(image.createByType(kim_UV_BYTE_IMAGE));
  EXPECT_FATAL(image.createByType(0));
  // The class exists but is not an image, so the pointer must refuse it.
  EXPECT_FATAL(image.create(kbs_classByName("kim_Camera")));
}

TEST(Image, HasNamesForTypeCodes) {
  EXPECT_EQ(kim_typeName(1), "ByteImage");
  EXPECT_EQ(kim_typeName(521), "StereoSeqmLCByteImage");
  EXPECT_FATAL(kim_typeName(12));
}

TEST(Image, PointerReadsOnlyInlineImages) {
  const auto read = [&](const char* text) {
    ksm_MemInStream in(text, strlen(text), ksm_TEXT);
    kim_ImagePtr image;
    image.read(in);
    return image;
  };
  EXPECT_EQ(read("kim_FloatImage 1.00 width = 1\nheight = 1\n7\n")->size(), 1);
  EXPECT_FATAL(read("NULL "));
  // This is a well-formed object of a class that is not an image.
  EXPECT_FATAL(read("kbs_IntObj 3"));
}

TEST(Image, KeepsItsBufferUnlessTheSizeIsExact) {
  kim_ByteImage image(4, 4);
  // Shrinking to 2 x 2 changes the size to 4 but keeps room for the 16 pixels.
  image.setSize(2, 2);
  EXPECT_EQ(image.size(), 4);
  EXPECT_EQ(image.capacity(), 16);
  image.setExactSize(true);
  // With exact size on, 1 x 3 pixels leave a capacity of 3, and clear does not switch the setting
  // off.
  image.setSize(1, 3);
  EXPECT_EQ(image.capacity(), 3);
  image.clear();
  EXPECT_EQ(image.width(), 0);
  EXPECT_TRUE(image.exactSize());
}

TEST(Image, RefusesImpossibleSizes) {
  kim_FloatImage image;
  // The product is 1, so the sides must be checked one by one.
  EXPECT_FATAL(image.setSize(-1, -1));
  // The product is 2^32 + 65536, which would wrap to a harmless-looking 65536 in 32 bits.
  EXPECT_FATAL(image.setSize(65536, 65537));
  // 2^30 pixels of four bytes make 2^32 bytes.
  EXPECT_FATAL(image.setSize(32768, 32768));  // fits as bytes, not as floats
}

TEST(Image, IsEqualOnlyToItsOwnClass) {
  EXPECT_TRUE(kim_ByteImage() == kim_ByteImage());
  // Both images are empty, so the class alone makes them unequal.
  EXPECT_FALSE(kim_ByteImage() == kim_FloatImage());
  kim_ByteImage image;
  EXPECT_FATAL(image.copy(kim_Camera()));
}

TEST(Image, CopiesAsAnObjectConvertFromAnyImage) {
  kim_FloatImage floats;
  // Called through the base class, copy still converts: the bytes 3 and 200 arrive as floats.
  static_cast<kbs_Object&>(floats).copy(imageOf<kim_ByteImage>(2, 1, {3, 200}));
  EXPECT_EQ(pixelsOf(floats), (std::vector<float>{3, 200}));
  const krt_TmplPtr<kbs_Object> clone = floats.clone();
  EXPECT_TRUE(*clone == floats);
}

TEST(ImageInfo, KeepsEverythingInBothForms) {
  // The fields get values that differ from the defaults, since one lost on the way would otherwise
  // go unnoticed. The tag ends in a space, which the text form must keep too.
  kim_ImageInfo info;
  info.id = 7;
  info.imageTag = "first tag ";
  info.boundingBox.set(1, 2, 30, 40);
  info.boundingPolygon.append({1, 2});
  info.boundingPolygon.append({3, 4});
  info.cameraParam.baseWidth = 0.5;
  info.confidence = 0.25;
  info.histogramEqualization = true;
  info.acquisitionTime.seconds = 1e9;
  for (const int32_t mode : {ksm_TEXT, ksm_BINARY}) {
    ksm_MemOutStream out(mode);
    info.write(out);
    ksm_MemInStream in(out.data(), uint64_t(out.size()), mode);
    kim_ImageInfo read;
    read.read(in);
    EXPECT_TRUE(read == info) << mode;
    // The binary reader must use up every byte; in text mode the end need not be reached.
    EXPECT_TRUE(in.eof() || mode == ksm_TEXT);
  }
  kim_ImageInfo crowded;
  // One corner too many can be written; the limit is enforced on reading.
  crowded.boundingPolygon.setSize(kim_ImageInfo::maxCorners + 1);
  kbs_String text;
  crowded.writeToString(text);
  EXPECT_FATAL(kim_ImageInfo().readFromString(text.c_str()));
  // Lambdas without captures convert to plain function pointers, so they fit in one array.
  void (*const changes[])(kim_ImageInfo&) = {
      [](kim_ImageInfo& other) { other.id = 8; },
      [](kim_ImageInfo& other) { other.boundingBox.vecMin.x = 2; },
      [](kim_ImageInfo& other) { other.cameraParam.baseWidth = 0.51; },
      [](kim_ImageInfo& other) { other.cameraParam.vergenceAngle = 0.1; },
      [](kim_ImageInfo& other) { other.principalMatrix.m01 = 1; },
  };
  for (const auto& change : changes) {
    // A fresh copy for each change keeps an earlier difference from hiding a field that the
    // comparison ignores.
    kim_ImageInfo other(info);
    EXPECT_TRUE(other == info);
    change(other);
    EXPECT_FALSE(other == info);
  }
}

TEST(ImageInfo, HasThisTextForm) {
  kim_ImageInfo info;
  kbs_String text;
  info.writeToString(text);
  const std::string all = text.c_str();
  // The line with the acquisition time is cut out and its value not compared. If the label were
  // missing, both parts would be the whole text, and the comparisons below would fail.
  const size_t time = all.find("acquisition time = ");
  const size_t rest = all.find('\n', time) + 1;
  EXPECT_EQ(all.substr(0, time), "kim_ImageInfo version = 2.00 \n");
  EXPECT_EQ(all.substr(rest),
            "image tag =        \n"
            "id =               0\n"
            "sequence number =  -1\n"
            "sequence counter = 0\n"
            "image number =     0\n"
            "bounding box:\n"
            "vecMin = ( 0, 0 ) vecMax = ( 0, 0 ) \n"
            "bounding polygon =\n"
            "kts_FloatPolygon size = 0 (  )\n"
            "camera param:\n"
            "kim_Camera 1.00 projection matrix:\n"
            "( ( 623.159, 0, -160 ), ( 0, -623.159, -120 ), ( 0, 0, -1 ) )\n"
            "base width = 0.08\n"
            "vergence angle = 0\n"
            "\n"
            "principal matrix:\n"
            "kts_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) )\n"
            "confidence =  0\n"
            "background suppression =  false\n"
            "histogram equalization =  false\n");
  // Set beforehand, so that an empty tag afterwards proves that reading replaced it.
  info.imageTag = "not empty";
  info.readFromString(text);  // an empty tag doesn't take the next line
  EXPECT_TRUE(info.imageTag.isEmpty());
}

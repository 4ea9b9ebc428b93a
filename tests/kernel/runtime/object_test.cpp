/*
 * Writes kernel objects to text and binary streams, reads them back and compares them. The text
 * forms are compared with exact strings, so one changed blank in the output format fails a test.
 * Cloning is checked for equality and for identity, and a copy between different classes must end
 * fatally.
 */
#include <gtest/gtest.h>

#include "kernel/basic/code_version.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_list.h"
#include "kernel/basic/object_set.h"
#include "kernel/basic/string_list.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "support/expect_fatal.h"

namespace {

std::string text(const kbs_Object& object) {
  kbs_String text;
  object.writeToString(text);
  return text.c_str();
}

TEST(Object, WritesAndReadsItsTextForm) {
  kbs_FloatArr array;
  array.append(1).append(2.5f).append(-3);
  EXPECT_EQ(text(array), "kbs_FloatArr size = 3 ( 1, 2.5, -3 )");
  kbs_FloatArr back;
  // The note from # to the line end and the moved line breaks must not change the three values
  // read.
  back.readFromString("kbs_FloatArr # a note\n size = 3\n( 1,\n2.5, -3 )");
  EXPECT_TRUE(std::equal(array.begin(), array.end(), back.begin(), back.end()));
}

TEST(Object, FieldsServeAllFourDirections) {
  kbs_CodeVersion version;
  version.major = 3;
  version.tag = "a b";
  EXPECT_EQ(text(version),
            "kbs_CodeVersion kbs_CodeVersion version = 1.00 \nmajor =  3\nminor =  0\nupdate = 0\n"
            "build =  0\ntag = \"a b\"\n");
  for (const int32_t mode : {ksm_TEXT, ksm_BINARY}) {
    ksm_MemOutStream out(mode);
    version.write(out);
    ksm_MemInStream in(out.data(), out.size(), mode);
    kbs_ObjectRef read;
    // The reference is not told the class beforehand, so it has to come from the stream.
    read.read(in);
    EXPECT_TRUE(read.equals(version));
  }
}

TEST(Object, CloneIsAnEqualOther) {
  const kbs_IntObj five(5);
  const krt_TmplPtr<kbs_Object> copy = five.clone();
  EXPECT_TRUE(*copy == five);
  // The returned pointer is the clone's one holder.
  EXPECT_EQ(copy->count, 1u);
  EXPECT_NE(copy.get(), &five);
}

TEST(ObjectSet, KeepsIdsInOrder) {
  kbs_ObjectSet set;
  // Added as 7, 3, 5, but written as 3, 5, 7.
  for (const int32_t id : {7, 3, 5}) set.set(id, kbs_IntObj(id));
  EXPECT_EQ(text(set),
            "kbs_ObjectSet id = 3\nkbs_ObjectRef to kbs_IntObj 3 \nid = 5\nkbs_ObjectRef to "
            "kbs_IntObj 5 \nid = 7\nkbs_ObjectRef to kbs_IntObj 7 \nend_of_list\n");
  kbs_ObjectSet back;
  back.readFromString(text(set).c_str());
  EXPECT_TRUE(back == static_cast<const kbs_Object&>(set));
}

TEST(ObjectDeathTest, WrongClassEndsInTheOneLine) {
  kbs_IntObj number;
  EXPECT_FATAL(number.copy(kbs_StringObj("x")));
}

}  // namespace

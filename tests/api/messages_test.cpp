/*
 * Checks the text an error object carries and how it shows up as the last message while the error
 * lives, then the copying of the library's description into a caller's buffer.
 */
#include "kernel/runtime/messages.h"

#include <gtest/gtest.h>
#include <idrel/face.h>

#include <string>

namespace {

TEST(Error, HoldsItsNameAndTheText) {
  EXPECT_STREQ(qmx_Error().text(), "");
  EXPECT_STREQ(qmx_Error("%s", "").text(), "qmx_Error ");
  {
    const qmx_Error error("%d of %s", 7, "nine");
    EXPECT_STREQ(error.text(), "qmx_Error 7 of nine");
    EXPECT_STREQ(krt_lastMessage(), "qmx_Error 7 of nine");
  }
  EXPECT_STREQ(krt_lastMessage(), "");

  qmx_BoundsError bounds("%d", 7);
  EXPECT_STREQ(bounds.text(), "qmx_BoundsError 7");
  qmx_Error& base = bounds;
  // The object's present text is an argument of the new one, so it has to be formatted before it
  // is overwritten.
  EXPECT_STREQ(base.msg("%s!", base.text()).text(), "qmx_BoundsError qmx_BoundsError 7!");
  const qmx_BoundsError copy = bounds;
  base = qmx_Error("other");
  EXPECT_STREQ(bounds.text(), "qmx_Error other");
  EXPECT_STREQ(copy.text(), "qmx_BoundsError qmx_BoundsError 7!");

  const std::string longText(5000, 'x');
  // The text is cut at 1022 characters: the 10 of the prefix, then 1012 of the 5000.
  const std::string cut = qmx_Error("%s", longText.c_str()).text();
  EXPECT_EQ(cut, "qmx_Error " + longText.substr(0, 1022 - 10));
}

TEST(About, FillsTheBufferAsStrncpyDoes) {
  const std::string text = "Idrel Face lib V1.0.00";
  std::string buffer(64, '?');
  qmx_about(&buffer[0], -1);
  qmx_about(&buffer[0], 10);
  EXPECT_EQ(buffer, text.substr(0, 10) + std::string(54, '?'));
  qmx_about(&buffer[0], 64);
  EXPECT_EQ(buffer, text + std::string(42, '\0'));
}

}  // namespace

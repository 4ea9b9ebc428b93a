// A statement that ends on the fatal path: the one line, then exit status 1.
#pragma once

#include <gtest/gtest.h>

#define EXPECT_FATAL(statement) \
  EXPECT_EXIT(statement, testing::ExitedWithCode(1), "^Idrel Face lib fatal error, exiting...\n$")

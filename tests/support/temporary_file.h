// A file in the temporary folder, removed with its object. Make it outside EXPECT_FATAL, where no
// destructor runs.
#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>
#include <unistd.h>

#include <cstdio>
#include <string>

#include "support/test_files.h"

struct TemporaryFile {
  // No two files share a path, which ends in the given name.
  TemporaryFile(const std::string& name, const std::string& bytes)
      : path(testing::TempDir() + "XXXXXX_" + name) {
    ::close(::mkstemps(path.data(), int(name.size()) + 1));
    writeFile(path, bytes);
  }
  ~TemporaryFile() { std::remove(path.c_str()); }
  TemporaryFile(const TemporaryFile&) = delete;
  TemporaryFile& operator=(const TemporaryFile&) = delete;

  // The name without the folder, to be looked for along KPL_PATH.
  std::string nameInFolder() const { return path.substr(testing::TempDir().size()); }

  std::string path;
};

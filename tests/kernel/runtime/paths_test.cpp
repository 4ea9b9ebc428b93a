/*
 * Checks the clean-up of paths, the search for a file along an environment variable and the choice
 * of a class by file extension. The search test builds its own folder tree, named after the
 * process id so that parallel runs do not meet, and removes it afterwards.
 */
#include "kernel/runtime/paths.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "support/test_files.h"

namespace {

TEST(Paths, Normalise) {
  const std::string here = std::filesystem::current_path();
  // A ".." takes away the folder before it, but stays at the root and at the very end: "/a/.." is
  // left as it is.
  const std::pair<std::string, std::string> cases[] = {
      {"/a/./b/../c", "/a/c"}, {"/a/b/../../c", "/c"},   {"/a/../", "/"},    {"/../x", "/../x"},
      {"/a/..", "/a/.."},      {"\\a\\.\\.\\b", "/a/b"}, {"x", here + "/x"}, {"D:/a/../b", "D:/b"},
  };
  for (const auto& [path, expected] : cases)
    EXPECT_EQ(krt_String(path.c_str()).normalizePath().c_str(), expected) << path;
}

TEST(Paths, FindAlongTheVariable) {
  const std::string folder = testing::TempDir() + "paths_" + std::to_string(::getpid());
  // The folder "b:c" shows that a colon does not separate entries; semicolons do.
  for (const char* name : {"/a", "/b:c/m", "/d/m"})
    std::filesystem::create_directories(folder + name);
  writeFile(folder + "/b:c/m/face", "1");
  writeFile(folder + "/d/m/face", "2");
  const auto find = [](const char* name) {
    bool found;
    const kbs_String path = kbs_findFile(name, "IDREL_TEST_PATH", krt_READABLE, &found);
    return std::pair<std::string, bool>(path.c_str(), found);
  };
  using Result = std::pair<std::string, bool>;
  ::unsetenv("IDREL_TEST_PATH");
  EXPECT_EQ(find("m\\face"), Result("m\\face", false));
  ::setenv("IDREL_TEST_PATH", (folder + "/a;; " + folder + "/b:c/ " + folder + "/d").c_str(), 1);
  // Both b:c and d hold the file, and the earlier entry wins despite the empty entry, blanks and
  // closing slash around it.
  EXPECT_EQ(find("m\\face"), Result(folder + "/b:c/m/face", true));
  EXPECT_EQ(find("no\\where"), Result("no/where", false));
  // A name from the root or a drive is not searched for, although d holds m/face.
  EXPECT_EQ(find("/m/face"), Result("/m/face", false));
  EXPECT_EQ(find("D:/m/face"), Result("D:/m/face", false));
  ::unsetenv("IDREL_TEST_PATH");
  std::filesystem::remove_all(folder);
}

TEST(Paths, ClassOfAnExtension) {
  const std::pair<const char*, const char*> cases[] = {
      {"JPG", "kim_RGBByteImage"}, {"pgm", "kim_ByteImage"}, {"Lst", "kbs_ObjectFList"},
      {"txt", "kbs_NoClass"},      {"zzz", "kbs_NoClass"},   {"", "kbs_NoClass"}};
  for (const auto& [extension, name] : cases)
    EXPECT_STREQ(kbs_classNameOfExtension(extension), name) << extension;
}

}  // namespace

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

namespace {

namespace fs = std::filesystem;

// The table of ARCHITECTURE.md: an include points to the same row or a row above.
struct Folder {
  std::string_view name;
  int row;
  std::string_view above = {};  // a folder of the same row that must not include this one
};

constexpr Folder kFolders[] = {
    {"kernel/runtime", 1},
    {"kernel/basic", 1},
    {"tensor", 2},
    {"graphics", 3},
    {"image", 4},
    {"image/preprocess", 4, "image"},
    {"geometry", 4},
    {"statistics", 4},
    {"graph", 5},
    {"cue", 6},
    {"pipeline", 7},
    {"gabor", 8},
    {"neuralnet", 8},
    {"detector", 9},
    {"rectfeature", 9, "detector"},
    {"bitfeature", 9, "detector"},
    {"patchfeature", 9, "detector"},
    {"stagedfeature", 9, "detector"},
    {"classifier", 9, "detector"},
    {"featurevector", 10},
    {"facerec", 10},
    {"facerec/tracker", 10},
    {"facerec/gender", 10},
    {"cue/maker", 10},
    {"api", 11},
};

const Folder* folderOf(const fs::path& file) {
  const std::string folder = file.parent_path().generic_string();
  const auto found = std::ranges::find(kFolders, folder, &Folder::name);
  return found == std::end(kFolders) ? nullptr : found;
}

// The path in a line `#include "path"`, empty for any other line.
std::string includedPath(const std::string& line) {
  if (!line.starts_with("#include \"")) return {};
  const size_t start = line.find('"') + 1;
  return line.substr(start, line.find('"', start) - start);
}

TEST(Layers, IncludesPointUpTheTable) {
  const fs::path root = SOURCE_DIR;
  for (const auto& entry : fs::recursive_directory_iterator(root)) {
    const fs::path& path = entry.path();
    if (path.extension() != ".h" && path.extension() != ".cpp") continue;
    const fs::path file = path.lexically_relative(root);
    const Folder* from = folderOf(file);
    if (!from) {
      ADD_FAILURE() << file << " lies in a folder that the table lacks";
      continue;
    }

    std::ifstream text(path);
    for (std::string line; std::getline(text, line);) {
      const std::string included = includedPath(line);
      // The public header stands outside src/.
      if (included.empty() || included.starts_with("idrel/")) continue;
      const Folder* to = folderOf(included);
      if (!to) {
        ADD_FAILURE() << file << ": write the path from src/ on: " << line;
      } else if (to->row > from->row || (to->row == from->row && to->above == from->name)) {
        ADD_FAILURE() << file << " must not know " << included;
      }
    }
  }
}

}  // namespace

#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <string>

#include "support/test_files.h"

namespace {

namespace fs = std::filesystem;

using Rows = std::map<std::string, int>;

// The table of ARCHITECTURE.md: "| row | `folder`, `folder` | ...".
Rows readRows() {
  Rows rows;
  std::ifstream text(testPath("../ARCHITECTURE.md"));
  for (std::string line; std::getline(text, line);) {
    int row = 0;
    char folders[256];
    if (std::sscanf(line.c_str(), "| %d | %255[^|]", &row, folders) != 2) continue;
    std::istringstream cell(folders);
    for (std::string name; std::getline(cell, name, '`') && std::getline(cell, name, '`');)
      rows[name] = row;
  }
  return rows;
}

// A subfolder that the table doesn't name belongs to the row of its parent. 0 stands for no row.
int rowOf(const Rows& rows, const fs::path& file) {
  for (fs::path folder = file.parent_path(); !folder.empty(); folder = folder.parent_path())
    if (const auto found = rows.find(folder.generic_string()); found != rows.end())
      return found->second;
  return 0;
}

// The path in a line `#include "path"`, empty for any other line.
std::string includedPath(const std::string& line) {
  if (!line.starts_with("#include \"")) return {};
  const size_t start = line.find('"') + 1;
  return line.substr(start, line.find('"', start) - start);
}

TEST(Layers, IncludesPointUpTheTable) {
  const fs::path root = testPath("../src");
  const Rows rows = readRows();
  for (const auto& entry : fs::recursive_directory_iterator(root)) {
    const fs::path& path = entry.path();
    if (path.extension() != ".h" && path.extension() != ".cpp") continue;
    const fs::path file = path.lexically_relative(root);
    const int from = rowOf(rows, file);
    if (!from) {
      ADD_FAILURE() << file << " lies in a folder that the table lacks";
      continue;
    }

    std::ifstream text(path);
    for (std::string line; std::getline(text, line);) {
      const std::string included = includedPath(line);
      // The public header stands outside src/.
      if (included.empty() || included.starts_with("idrel/")) continue;
      const int to = rowOf(rows, included);
      if (!to) {
        ADD_FAILURE() << file << ": write the path from src/ on: " << line;
      } else if (to > from) {
        ADD_FAILURE() << file << " must not know " << included;
      }
    }
  }
}

}  // namespace

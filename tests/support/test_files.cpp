/*
 * Reads and writes whole files in binary mode, so bytes come back unchanged, and builds paths
 * below TESTS_DIR, a string literal.
 */
#include "support/test_files.h"

#include <fstream>
#include <iterator>

std::string testPath(const std::string& name) { return TESTS_DIR "/" + name; }

std::string readFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

void writeFile(const std::string& path, const std::string& bytes) {
  std::ofstream(path, std::ios::binary) << bytes;
}

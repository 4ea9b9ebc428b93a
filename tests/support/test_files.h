// The files that belong to the tests.
#pragma once

#include <string>

std::string testPath(const std::string& name);  // of a file or folder in tests/
std::string readFile(const std::string& path);  // empty when there is none
void writeFile(const std::string& path, const std::string& bytes);

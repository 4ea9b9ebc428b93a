/*
 * Each expectation turns its values into one line of text and passes it to compare, together with
 * the rule that decides whether a listed result agrees. A hash must match as text, while near
 * values are parsed back into numbers first. compare reads the list afresh on each call and leaves
 * it alone when the results agree. Otherwise it reports a failure or, in writing mode, replaces
 * the entry and writes the whole list again.
 */
#include "support/fingerprints.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <sstream>

#include "support/test_files.h"

namespace {

// The line "name: result" in the list. Lines are sorted, so that additions seldom meet.
void compare(const std::string& name, const std::string& result,
             const std::function<bool(const std::string&)>& agrees) {
  const std::string path = testPath("fingerprints.txt");
  std::vector<std::string> lines;
  std::istringstream text(readFile(path));
  for (std::string line; std::getline(text, line);) lines.push_back(line);
  // The colon ends the name, so a name that is the beginning of a longer one doesn't match it.
  const std::string start = name + ": ";
  const auto found = std::find_if(lines.begin(), lines.end(), [&](const std::string& line) {
    return line.compare(0, start.size(), start) == 0;
  });
  if (found != lines.end() && agrees(found->substr(start.size()))) return;
  // Being set is enough: even an empty value or 0 turns writing on.
  if (!std::getenv("IDREL_WRITE_FINGERPRINTS")) {
    ADD_FAILURE() << start << result << "\n  the list has "
                  << (found == lines.end() ? "nothing of that name" : *found);
    return;
  }
  if (found != lines.end()) lines.erase(found);
  const std::string line = start + result;
  // The binary search relies on the lines being sorted already. The old entry is gone by now, so
  // the name doesn't appear twice.
  lines.insert(std::upper_bound(lines.begin(), lines.end(), line), line);
  std::string all;
  for (const std::string& each : lines) all += each + "\n";
  writeFile(path, all);
}

}  // namespace

void expectHash(const std::string& name, const void* bytes, size_t size) {
  uint64_t hash = 0xcbf29ce484222325;  // FNV-1a
  for (size_t i = 0; i < size; ++i)
    hash = (hash ^ static_cast<const uint8_t*>(bytes)[i]) * 0x100000001b3;
  char result[40];
  std::snprintf(result, sizeof result, "%zu bytes %016llx", size,
                static_cast<unsigned long long>(hash));
  compare(name, result, [&](const std::string& expected) { return expected == result; });
}

void expectNear(const std::string& name, const std::vector<double>& values, double tolerance) {
  std::ostringstream result;
  result.precision(9);
  for (const double value : values) result << value << " ";
  compare(name, result.str(), [&](const std::string& expected) {
    std::istringstream numbers(expected);
    std::vector<double> wanted;
    for (double value; numbers >> value;) wanted.push_back(value);
    double largest = 0;
    for (const double value : wanted) largest = std::max(largest, std::fabs(value));
    // A different count of values fails too. With wanted values 100 and 0.001 and a tolerance of
    // 1e-5, both may be off by 0.001; if all wanted values are 0, only exact zeros pass.
    return std::equal(values.begin(), values.end(), wanted.begin(), wanted.end(),
                      [&](double a, double b) { return std::fabs(a - b) <= tolerance * largest; });
  });
}

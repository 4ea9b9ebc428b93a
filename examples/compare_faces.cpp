// Tells whether the surest faces of two pictures are alike.
#include <idrel/face.h>

#include <cstdint>
#include <cstdio>
#include <vector>

using Template = std::vector<std::uint32_t>;

struct TemplateMaker {
  qmx_GeneralModule finder, eyeFinder, maker;

  TemplateMaker() {
    finder.read("models/find_faces.txt");
    eyeFinder.read("models/find_eyes.txt");
    maker.read("models/make_template.txt");
  }

  // Empty when the picture shows no face, or the maker leaves it out.
  Template templateOf(const char* fileName) {
    qmx_DCR record;
    record.readGrayByteImage(fileName);
    for (qmx_Module* step : {&finder, &eyeFinder, &maker}) record = (record >> *step).out();
    if (record.templateSize() == 0) return {};
    Template words(record.templateSize() / 4);
    record.getTemplate(words.data(), record.templateSize());
    return words;
  }
};

int main() {
  TemplateMaker maker;
  const Template first = maker.templateOf("examples/pictures/astronaut.pgm");
  const Template second = maker.templateOf("examples/pictures/officer.pgm");
  if (first.empty() || second.empty()) return 1;

  qmx_Relator relator;
  relator.read("models/compare_faces.txt");
  const float score = relator.compare(first.data(), second.data());
  const bool alike = score > 0.5f;  // the threshold comes with the model
  std::printf("score %.2f: %s\n", score, alike ? "the same person" : "different people");
  return alike ? 1 : 0;
}

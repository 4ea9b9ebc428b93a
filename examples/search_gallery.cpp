// Saves a gallery of templates, searches it, and groups it by person.
#include <idrel/face.h>

#include <cmath>
#include <cstdint>
#include <cstdio>
#include <random>
#include <vector>

using Template = std::vector<std::uint32_t>;

// Stands in for qmx_DCR::getTemplate: a compact template made from a feature vector of length 1.
Template makeTemplate(const std::vector<float>& features) {
  const std::uint32_t size = features.size();
  Template words(10 + size / 2 + 1);
  words[0] = 4 * words.size();
  words[1] = 0x15010;             // compact
  words[4] = 0x8000;              // a product of 0.5 becomes a score of 0.5,
  words[5] = 10 << 16;            // and how steeply scores rise there
  words[6] = 0xFFFFFFFF / 32767;  // from a code to the feature
  words[7] = size;
  words[8] = 16;  // bits of a code
  for (std::uint32_t i = 0; i < size; ++i)
    words[10 + i / 2] |= std::uint32_t(std::uint16_t(std::lround(features[i] * 32767)))
                         << (i % 2 * 16);
  std::uint32_t sum = 0;
  for (std::uint32_t word : words) sum += word;
  words[9] = ~sum;  // guards against damage
  return words;
}

// A picture of a person: the person's features, and some chance.
Template takePicture(unsigned person, std::mt19937& chance) {
  std::mt19937 own(person);
  std::vector<float> features(64);
  float length = 0;
  for (float& feature : features) {
    feature = own() / 2147483648.0f - 1 + 0.5f * (chance() / 2147483648.0f - 1);
    length += feature * feature;
  }
  for (float& feature : features) feature /= std::sqrt(length);
  return makeTemplate(features);
}

int main() {
  std::mt19937 chance(1);

  // Templates are plain memory, and their first word is their length in bytes.
  std::FILE* file = std::tmpfile();
  for (unsigned i = 0; i < 12; ++i) {
    const Template words = takePicture(i % 4, chance);
    std::fwrite(words.data(), 4, words.size(), file);
  }
  std::rewind(file);
  std::vector<Template> gallery;
  for (std::uint32_t bytes; std::fread(&bytes, 4, 1, file) == 1;) {
    gallery.emplace_back(bytes / 4, bytes);
    if (std::fread(&gallery.back()[1], 4, bytes / 4 - 1, file) != bytes / 4 - 1) return 1;
  }
  std::fclose(file);

  std::vector<const void*> templates;
  for (const Template& words : gallery) templates.push_back(words.data());

  qmx_Relator relator;
  relator.read("compare_faces.txt");
  qmx_SearchEngine engine;
  engine.read("search_faces.txt");
  engine.assign(templates.data(), templates.size(), relator);

  const Template probe = takePicture(2, chance);
  int ids[5];
  float scores[5];
  const int found = engine.search(probe.data(), 5, ids, scores);
  std::puts("A new picture of person 2 is most like");
  for (int i = 0; i < found; ++i)
    std::printf("  picture %2d, of person %d: %.2f\n", ids[i], ids[i] % 4, scores[i]);

  std::vector<int> labels(gallery.size(), -1);  // -1: belongs to no group yet
  const int groups = relator.createClusters(templates.data(), labels.data(), templates.size(), -1,
                                            0, nullptr, nullptr);
  std::printf("The gallery shows %d persons:", groups);
  for (int label : labels) std::printf(" %d", label);
  std::puts("");
  return ids[0] % 4 == 2 && groups == 4 ? 0 : 1;
}

// Tells whether pictures show the same person. Each record was written after a template had been
// made from its picture.
#include <idrel/face.h>

#include <cstdint>
#include <cstdio>
#include <vector>

using Template = std::vector<std::uint32_t>;

Template templateOf(const char* recordFile) {
  qmx_DCR record;
  record.read(recordFile);
  Template words(record.templateSize() / 4);
  record.getTemplate(words.data(), record.templateSize());
  return words;
}

int main() {
  qmx_Relator relator;
  relator.read("compare_faces.txt");

  const Template anna = templateOf("anna.txt");
  const Template annaLater = templateOf("anna_later.txt");
  const Template ben = templateOf("ben.txt");

  const float same = relator.compare(anna.data(), annaLater.data());
  const float different = relator.compare(anna.data(), ben.data());
  std::printf("Anna and Anna later: %.2f\nAnna and Ben:        %.2f\n", same, different);
  return same > 0.7f && different < 0.7f ? 0 : 1;
}

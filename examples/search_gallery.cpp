// Makes a gallery of all faces in some pictures, searches it, and groups it by person.
#include <idrel/face.h>

#include <cstdint>
#include <cstdio>
#include <vector>

using Template = std::vector<std::uint32_t>;  // plain memory: store it wherever you like

std::vector<Template> templatesOf(const std::vector<const char*>& fileNames) {
  qmx_GeneralModule finder, describer;
  finder.read("models/find_faces.txt");
  describer.read("models/describe_face.txt");  // a list: locates the eyes, then makes the template

  std::vector<Template> templates;
  for (const char* fileName : fileNames) {
    qmx_DCR picture;
    picture.readGrayByteImage(fileName);
    picture >> finder;
    for (qmx_DCR face = finder.out(); face.approved(); face = finder.out()) {
      face = (face >> describer).out();
      if (face.templateSize() == 0) continue;  // the template maker left this face out
      templates.emplace_back(face.templateSize() / 4);
      face.getTemplate(templates.back().data(), face.templateSize());
    }
  }
  return templates;
}

int main() {
  // Three people, and the same three in an altered copy of their picture.
  const std::vector<Template> templates =
      templatesOf({"examples/pictures/group.pgm", "examples/pictures/group_changed.pgm"});
  std::vector<const void*> gallery;
  for (const Template& words : templates) gallery.push_back(words.data());

  qmx_Relator relator;
  relator.read("models/compare_faces.txt");
  qmx_SearchEngine engine;
  engine.read("models/search_faces.txt");
  engine.assign(gallery.data(), gallery.size(), relator);

  int ids[3];
  float scores[3];
  const int found = engine.search(gallery[0], 3, ids, scores);
  std::puts("Face 0 is most like");
  for (int i = 0; i < found; ++i) std::printf("  face %d: %.2f\n", ids[i], scores[i]);

  std::vector<int> labels(gallery.size(), -1);  // -1: belongs to no group yet
  const float modelsThreshold = -1;
  const int groups = relator.createClusters(gallery.data(), labels.data(), gallery.size(),
                                            modelsThreshold, 0, nullptr, nullptr);
  std::printf("The gallery shows %d persons:", groups);
  for (int label : labels) std::printf(" %d", label);
  std::puts("");
  return groups == 3 ? 0 : 1;
}

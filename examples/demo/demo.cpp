// From photographs to "these two faces are alike": demo MODEL_FOLDER OUTPUT_FOLDER PICTURE...
#include <idrel/face.h>

#include <chrono>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <iterator>
#include <string>
#include <vector>

#include "canvas.h"
#include "picture_file.h"

namespace {

namespace fs = std::filesystem;

// Both come with the models.
constexpr float leastEyeConfidence = 0.02f;
constexpr float samePersonScore = 0.5f;

// Groups beyond the sixth start over, so group 6 is red again. Printing and drawing index the
// table alike, which keeps name and colour together.
constexpr struct {
  const char* name;
  Colour colour;
} groupPens[] = {{"red", {255, 40, 40}},     {"green", {0, 220, 0}},  {"blue", {40, 120, 255}},
                 {"magenta", {255, 0, 255}}, {"cyan", {0, 230, 230}}, {"orange", {255, 140, 0}}};
constexpr Colour yellow = {255, 255, 0};

struct Face {
  struct Point {
    float x, y;
  };
  // Index into files_ and canvases_, which grow together.
  size_t picture = 0;
  float left = 0, top = 0, right = 0, bottom = 0;
  std::vector<Point> landmarks;      // the eyes come first
  std::vector<std::uint32_t> words;  // the template
};

// Adds the time that the work takes to `milliseconds`.
template <class Work>
void timed(double& milliseconds, const Work& work) {
  // The steady clock isn't moved by changes to the system's time.
  const auto start = std::chrono::steady_clock::now();
  work();
  const auto time = std::chrono::steady_clock::now() - start;
  milliseconds += std::chrono::duration<double, std::milli>(time).count();
}

// Add the pictures first, then call compareAndGroup, then drawPictures, which looks up a group for
// each face. The modules keep state between calls, so one set serves all pictures.
class Demo {
 public:
  explicit Demo(const fs::path& models);

  bool addPicture(const fs::path& file);
  void compareAndGroup();
  bool drawPictures(const fs::path& folder) const;
  void printTimes() const;

 private:
  void addFace(qmx_DCR record);

  qmx_GeneralModule finder_, eyeFinder_, maker_;
  qmx_Relator relator_;
  std::vector<fs::path> files_;
  std::vector<Canvas> canvases_;
  std::vector<Face> faces_;
  std::vector<int> groups_;  // of each face; -1 when it is like no other
  struct {
    double models = 0, finding = 0, eyes = 0, templates = 0, comparing = 0;
  } milliseconds_;
};

Demo::Demo(const fs::path& models) {
  timed(milliseconds_.models, [&] {
    finder_.read((models / "find_faces.txt").c_str());
    eyeFinder_.read((models / "find_eyes.txt").c_str());
    maker_.read((models / "make_template.txt").c_str());
    relator_.read((models / "compare_faces.txt").c_str());
  });
}

bool Demo::addPicture(const fs::path& file) {
  qmx_DCR picture;
  // Leaving before anything is stored keeps files_ and canvases_ the same length.
  if (!readPictureFile(file, picture)) return false;
  files_.push_back(file);
  canvases_.emplace_back(picture);

  timed(milliseconds_.finding, [&] { picture >> finder_; });
  std::printf("%s, %d x %d\n", file.filename().c_str(), picture.imageWidth(),
              picture.imageHeight());
  if (file.filename() == "group_changed.pgm")
    std::puts("  (an altered copy of group.pgm, not a second photograph)");
  const size_t before = faces_.size();
  // The finder hands out one face per call until a record isn't approved. addFace runs only the
  // other two modules, so it doesn't disturb the faces still waiting here.
  for (qmx_DCR face = finder_.out(); face.approved(); face = finder_.out()) addFace(face);
  if (faces_.size() == before) std::puts("  no face");
  return true;
}

// The record is taken by value because each step replaces it with its own output.
void Demo::addFace(qmx_DCR record) {
  Face face;
  face.picture = files_.size() - 1;
  record.getBoundingBox(face.left, face.top, face.right, face.bottom);
  // Read before the eye finder runs: afterwards confidence() is that of the eyes, which the next
  // test uses, while the printed line reports this one.
  const float confidence = record.confidence();

  timed(milliseconds_.eyes, [&] { record = (record >> eyeFinder_).out(); });
  if (record.confidence() < leastEyeConfidence) {
    std::printf("  left out: a face without eyes at (%.0f, %.0f)\n", face.left, face.top);
    // The face is not stored and gets no number. If all faces of a picture end here, addPicture
    // also prints "no face".
    return;
  }
  for (int i = 0; i < record.numberOfNodes(); ++i)
    face.landmarks.push_back({record.nodeXPosition(i), record.nodeYPosition(i)});

  timed(milliseconds_.templates, [&] { record = (record >> maker_).out(); });
  // templateSize() is in bytes and the words have four, so 1000 bytes need 250 words.
  face.words.resize(record.templateSize() / 4);
  record.getTemplate(face.words.data(), record.templateSize());

  faces_.push_back(face);
  // The number is the size after the push, so it starts at 1 and runs on across pictures.
  std::printf(
      "  face %zu: box (%.0f, %.0f) to (%.0f, %.0f), eyes (%.0f, %.0f) and (%.0f, %.0f), "
      "confidence %.2f\n",
      faces_.size(), face.left, face.top, face.right, face.bottom, face.landmarks[0].x,
      face.landmarks[0].y, face.landmarks[1].x, face.landmarks[1].y, confidence);
}

void Demo::compareAndGroup() {
  std::vector<const void*> templates;
  // These pointers lead into the faces' own words, so faces_ must not change while they are in
  // use.
  for (const Face& face : faces_) templates.push_back(face.words.data());

  std::printf("\nAlike (a score above %.1f):\n", samePersonScore);
  int pairs = 0;
  for (size_t a = 0; a < faces_.size(); ++a) {
    // Starting at a + 1 takes each pair once and no face with itself: 4 faces make 6 comparisons.
    for (size_t b = a + 1; b < faces_.size(); ++b) {
      float score = 0;
      timed(milliseconds_.comparing, [&] { score = relator_.compare(templates[a], templates[b]); });
      if (score <= samePersonScore) continue;
      std::printf("  faces %zu and %zu: %.3f\n", a + 1, b + 1, score);
      ++pairs;
    }
  }
  if (pairs == 0) std::puts("  none");

  // One entry per face must exist before createClusters gets the array to write to.
  groups_.assign(faces_.size(), -1);
  int groupCount = 0;
  timed(milliseconds_.comparing, [&] {
    // The grouping is the relator's own and isn't handed samePersonScore, so it need not match the
    // pairs listed above.
    groupCount = relator_.createClusters(templates.data(), groups_.data(), templates.size(), -1, 0,
                                         nullptr, nullptr);
  });
  std::puts("\nGroups (a face that belongs to none is drawn in yellow):");
  for (int group = 0; group < groupCount; ++group) {
    std::printf("  %s: faces", groupPens[group % std::size(groupPens)].name);
    for (size_t i = 0; i < faces_.size(); ++i)
      if (groups_[i] == group) std::printf(" %zu", i + 1);
    std::puts("");
  }
  if (groupCount == 0) std::puts("  none");
}

bool Demo::drawPictures(const fs::path& folder) const {
  std::error_code savingWillFail;
  // With an error code the call doesn't throw. A folder that couldn't be made shows up when the
  // first picture is saved.
  fs::create_directories(folder, savingWillFail);
  std::puts("\nDrawn into:");
  for (size_t picture = 0; picture < files_.size(); ++picture) {
    // Drawing on a copy leaves the stored picture unmarked, as this const method must.
    Canvas canvas = canvases_[picture];
    for (size_t i = 0; i < faces_.size(); ++i) {
      const Face& face = faces_[i];
      if (face.picture != picture) continue;
      // The sign is tested first because % with an unsigned size would turn -1 into a valid index,
      // 3 with a 64-bit size, and so into magenta.
      const Colour colour =
          groups_[i] < 0 ? yellow : groupPens[groups_[i] % std::size(groupPens)].colour;
      canvas.drawBox(face.left, face.top, face.right, face.bottom, colour);
      for (const Face::Point& point : face.landmarks) canvas.drawDot(point.x, point.y, colour);
    }
    // The number keeps pictures of the same name apart.
    const fs::path file =
        folder / (std::to_string(picture + 1) + "_" + files_[picture].stem().string() + ".bmp");
    const bool saved = canvas.save(file);
    std::printf("  %s%s\n", file.c_str(), saved ? "" : " could not be written");
    // The first failure ends the drawing; later pictures aren't tried.
    if (!saved) return false;
  }
  return true;
}

void Demo::printTimes() const {
  std::printf(
      "\nMilliseconds in all: reading the models %.1f, finding %.1f, eyes %.1f, templates %.1f, "
      "comparing and grouping %.2f\n",
      milliseconds_.models, milliseconds_.finding, milliseconds_.eyes, milliseconds_.templates,
      milliseconds_.comparing);
}

}  // namespace

int main(int argc, char** argv) {
  // The program's name, two folders and at least one picture make four.
  if (argc < 4) {
    std::puts("usage: demo MODEL_FOLDER OUTPUT_FOLDER PICTURE...");
    return 2;
  }
  // Set before the models are read, so that warnings from reading them arrive here too. They go to
  // stderr, apart from the report.
  qmx_setWarningHandler([](const char* text) { std::fprintf(stderr, "warning: %s\n", text); });

  Demo demo(argv[1]);
  int pictures = 0;
  // A picture that can't be read adds 0 and the loop goes on.
  for (int i = 3; i < argc; ++i) pictures += demo.addPicture(argv[i]);
  if (pictures == 0) return 1;
  demo.compareAndGroup();
  const bool drawn = demo.drawPictures(argv[2]);
  demo.printTimes();
  // Success needs every picture read and drawn: with three named and two read, the two are still
  // compared and drawn, but the exit code is 1.
  return drawn && pictures == argc - 3 ? 0 : 1;
}

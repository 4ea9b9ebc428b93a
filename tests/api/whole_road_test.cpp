// From the shipped photographs to scores, with the shipped models, as an application does it.
#include <gtest/gtest.h>
#include <idrel/face.h>

#include <string>
#include <vector>

#include "facerec/finder/qde_face_finder.h"
#include "kernel/basic/object_ref.h"
#include "support/fingerprints.h"
#include "support/found_faces.h"
#include "support/stream_forms.h"
#include "support/templates.h"
#include "support/vector_levels.h"

namespace {

// Each of the known faces against those up to itself, as separate programs computed it.
const std::vector<float> knownScores[] = {
    {0.9997f},
    {0.1029f, 0.9997f},
    {0.1871f, 0.3209f, 0.9997f},
    {0.1311f, 0.0789f, 0.1412f, 0.9997f},
    {0.2121f, 0.2942f, 0.9975f, 0.0916f, 0.9997f},
    {0.0862f, 0.9992f, 0.2175f, 0.0812f, 0.2969f, 0.9997f},
    {0.1525f, 0.0614f, 0.1142f, 0.9990f, 0.1549f, 0.0954f, 0.9997f},
    {0.0447f, 0.0669f, 0.1365f, 0.0913f, 0.0756f, 0.0575f, 0.0987f, 0.9997f}};

// The parameter is the stream mode in which the models are read.
class WholeRoad : public testing::TestWithParam<int32_t> {
 protected:
  // GoogleTest sets the parameter before it constructs the fixture, so GetParam can be used here
  // already.
  WholeRoad() {
    read(finder, "find_faces.txt");
    read(eyeFinder, "find_eyes.txt");
    read(maker, "make_template.txt");
    read(relator, "compare_faces.txt");
  }

  template <class Reader>
  void read(Reader& reader, const char* name) {
    // Text models are read straight from their file. For the binary mode the same file is read as
    // an object, written to memory in that mode and read back from there, so no binary copies of
    // the models are needed and both modes have to reach the same results.
    if (GetParam() == ksm_TEXT) return reader.read(modelPath(name).c_str());
    kbs_ObjectRef model;
    model.readFromFile(modelPath(name).c_str());
    const std::string bytes = written(*model.object, GetParam());
    reader.read(bytes.data(), unsigned(bytes.size()));
  }

  Template templateOf(const qmx_DCR& face) { return templateIn((face >> maker).out()); }

  void expectKnownScores(const std::vector<Template>& templates, float tolerance) const {
    // The number of templates is checked first because it bounds the index into knownScores. The
    // loops then cover the lower triangle with its diagonal: 8 rows, 36 comparisons.
    ASSERT_EQ(templates.size(), std::size(knownScores));
    for (size_t i = 0; i < templates.size(); ++i)
      for (size_t j = 0; j <= i; ++j)
        EXPECT_NEAR(relator.compare(templates[i].data(), templates[j].data()), knownScores[i][j],
                    tolerance)
            << i << " against " << j;
  }

  // Returns the face with its eyes, and adds all that was found to `numbers`.
  qmx_DCR expectNextFace(const KnownFace& known, std::vector<double>& numbers) {
    // Each call of out() takes the next face of the picture. The known faces therefore have to be
    // listed in the order in which the finder delivers them.
    const qmx_DCR face = finder.out();
    EXPECT_TRUE(face.approved());
    float left, top, right, bottom;
    face.getBoundingBox(left, top, right, bottom);
    EXPECT_TRUE(liesAt({left, top}, known.corner.x, known.corner.y, 0.1f));
    // The known box is a square, so its one side is compared with both the width and the height.
    EXPECT_TRUE(liesAt({right - left, bottom - top}, known.side, known.side, 0.1f));
    EXPECT_NEAR(face.confidence(), known.confidence, 2e-4);
    numbers.insert(numbers.end(), {left, top, right, bottom});

    const qmx_DCR withEyes = (face >> eyeFinder).out();
    EXPECT_NEAR(withEyes.confidence(), known.landmarkConfidence, 2e-4);
    for (const auto& [id, point] :
         {std::pair{0, known.leftEye}, {1, known.rightEye}, {9, known.nose}, {45, known.mouth}})
      EXPECT_TRUE(nodeLiesAt(withEyes, id, point.x, point.y, 0.1f)) << id;
    // Nodes 0 and 1 are the eyes. Together with the box a face adds eight numbers, while nose and
    // mouth are checked above but not recorded.
    for (int eye = 0; eye < 2; ++eye)
      numbers.insert(numbers.end(), {withEyes.nodeXPosition(eye), withEyes.nodeYPosition(eye)});
    return withEyes;
  }

  qmx_GeneralModule finder, eyeFinder, maker;
  qmx_Relator relator;
};

TEST_P(WholeRoad, FindsTheKnownFacesAndTellsWhichAreAlike) {
  std::vector<double> atFirstLevel;
  atEveryVectorLevel([&] {
    std::vector<double> numbers;
    std::vector<Template> templates;
    for (const std::string name :
         {"astronaut.pgm", "group.pgm", "group_changed.pgm", "officer.pgm", "bricks.pgm"}) {
      SCOPED_TRACE(name);
      qmx_DCR picture;
      picture.readGrayByteImage(photographPath(name).c_str());
      // The picture goes in once, and its faces are fetched one by one in the loop below.
      picture >> finder;
      for (const KnownFace& known : knownFaces)
        if (known.picture == name) templates.push_back(templateOf(expectNextFace(known, numbers)));
      // After the last known face the finder has to answer with an unapproved record. This catches
      // additional faces, also in a picture that has no known face at all.
      EXPECT_FALSE(finder.out().approved());
    }
    // The eyes were found by the finder here and may lie a little off, so the tolerance is 50
    // times that of the test with the known eyes.
    expectKnownScores(templates, 0.05f);
    expectNear("whole road, boxes and eyes", numbers, 1e-6);
    // The first level is kept as the measure and compared with itself. Later levels have to give
    // exactly the same numbers, although the stored values just above allow 1e-6.
    if (atFirstLevel.empty()) atFirstLevel = numbers;
    EXPECT_EQ(numbers, atFirstLevel);
  });
}

TEST_P(WholeRoad, GivesTheKnownScoresForTheKnownEyes) {
  atEveryVectorLevel([&] {
    std::vector<Template> templates;
    // All templates are joined, so that one fingerprint covers them all.
    Template all;
    for (const KnownFace& known : knownFaces) {
      qmx_DCR face;
      putKnownFace(face, known);
      templates.push_back(templateOf(face));
      all.insert(all.end(), templates.back().begin(), templates.back().end());
    }
    expectKnownScores(templates, 0.001f);
    // Sines and exponentials take part, but their last digits are far below a step of the codes.
    expectBits("whole road, templates", all.data(), int64_t(all.size()));
  });
}

TEST_P(WholeRoad, DescribesAFaceAsItsModulesDoOneByOne) {
  qmx_GeneralModule describer;
  read(describer, "describe_face.txt");
  qmx_DCR picture;
  picture.readGrayByteImage(photographPath("astronaut.pgm").c_str());
  const qmx_DCR face = (picture >> finder).out();
  qmx_DCR sameFace;
  // The second road gets a record of its own, so the two results cannot come from shared data.
  sameFace.copy(face);
  const Template inOneStep = templateIn((face >> describer).out());
  EXPECT_FALSE(inOneStep.empty());
  // The comparison is exact: finding the eyes and making the template in one module may not change
  // a single word.
  EXPECT_EQ(inOneStep, templateOf((sameFace >> eyeFinder).out()));
}

TEST_P(WholeRoad, MakesTheTemplateOfAPreTemplate) {
  qmx_DCR face;
  putKnownFace(face, knownFaces[0]);
  qmx_GeneralModule keeper;
  read(keeper, "pre_template.txt");
  // The mode stays set until the next such command, so the same keeper first writes the
  // pre-template and later restores from it.
  keeper.execute("set pretemplate mode", "out");
  const qmx_DCR kept = (face >> keeper).out();
  // The size has to be asked first, since the caller provides the memory.
  std::vector<char> preTemplate(kept.preTemplateSize());
  kept.getPreTemplate(preTemplate.data(), unsigned(preTemplate.size()));

  // This record starts empty and gets nothing but the pre-template and its approval, as if it came
  // from storage.
  qmx_DCR later;
  later.putPreTemplate(preTemplate.data(), unsigned(preTemplate.size()));
  later.approved(true);
  keeper.execute("set pretemplate mode", "restore");
  const qmx_DCR restored = (later >> keeper).out();
  // The input is changed after the run, and the restored face still has to give a good template.
  later.imageID(0);
  EXPECT_GT(relator.compare(templateOf(face).data(), templateOf(restored).data()), 0.99f);
}

TEST_P(WholeRoad, ARestoredFaceLeavesThePictureToTheOtherFaces) {
  qmx_GeneralModule keeper;
  read(keeper, "pre_template.txt");
  qmx_DCR picture;
  picture.readGrayByteImage(photographPath("group.pgm").c_str());
  const int width = picture.imageWidth();
  picture >> finder;
  for (int i = 0; i < 3; ++i) {
    // Each face is fetched only after the one before has been restored. If restoring wrote its
    // smaller picture into the shared one, the width check of the next face would fail.
    qmx_DCR face = finder.out();
    EXPECT_EQ(face.imageWidth(), width);
    // The order matters: "restore" works on the pre-template that "out" has put into the face.
    for (const char* mode : {"out", "restore"}) {
      keeper.execute("set pretemplate mode", mode);
      face = (face >> keeper).out();
    }
    EXPECT_LT(face.imageWidth(), width);
  }
}

INSTANTIATE_TEST_SUITE_P(TextAndBinaryModels, WholeRoad, testing::Values(ksm_TEXT, ksm_BINARY));

// The usual pairs cap splits a list of more than 5000 templates into chunks that never meet. Here
// only the first and the last are alike, and a similarity of the test's own keeps it quick.
TEST(ShippedModels, GroupTheEndsOfALongList) {
  qmx_Relator relator;
  relator.read(modelPath("compare_faces.txt").c_str());
  relator.consistencyCheck(false);
  constexpr unsigned count = 5002;
  // The bytes are never read; their addresses alone tell the persons apart, so one char each is
  // enough.
  const std::vector<char> persons(count - 1);
  std::vector<const void*> templates;
  // Index 5001 wraps round to person 0, so the first and the last template are the same pointer
  // and all the others differ.
  for (unsigned i = 0; i < count; ++i) templates.push_back(&persons[i % persons.size()]);
  const qmx_Similarity same = [](void*, const void* a, const void* b) {
    return a == b ? 0.9f : 0.0f;
  };
  std::vector<int> labels(count, -1);
  EXPECT_EQ(relator.createClusters(templates.data(), labels.data(), count, -1, 0, same, nullptr),
            1);
  EXPECT_EQ(std::pair(labels.front(), labels.back()), std::pair(0, 0));
}

// A list of all graphs, made anew on every `out`, would be quadratic in a crowd.
TEST(ShippedModels, MakeNoListOfAllGraphs) {
  kbs_ObjectRef model;
  model.readFromFile(modelPath("find_faces.txt").c_str());
  // The shipped model has to leave this switch off.
  EXPECT_FALSE(model.as<qfr_QdeFaceFinder>().placeGraphListIntoDcr);
}

}  // namespace

// The sample models at the limits of size: pictures without room for a face, and work images that
// no face needs.
#include <gtest/gtest.h>

#include <string>

#include "every_class/use_object.h"
#include "support/expect_fatal.h"
#include "support/found_faces.h"
#include "support/model_text.h"

namespace {

// The first sample of that class in tests/samples/FILE.txt.
std::string sample(const std::string& file, const std::string& className) {
  // A file is read as samples that lines of "===" divide. The scan below gathers the lines of one
  // sample in text and decides about it when it reaches the next divider.
  const std::string all = "===\n" + readFile(testPath("samples/" + file + ".txt"));
  std::string text;
  // The divider added at the end closes the last sample, which would otherwise be gathered but not
  // returned.
  std::istringstream lines(all + "\n===\n");
  for (std::string line; std::getline(lines, line);) {
    // The blank after the name keeps a class from matching a longer name that begins the same way.
    // The text returned has lost the sample's lines that begin with #.
    if (line == "===" && text.starts_with(className + " ")) return text;
    if (line == "===")
      text.clear();
    else if (!line.starts_with("#"))
      text += line + "\n";
  }
  // ADD_FAILURE notes the failure without ending the test, so the caller goes on with an empty
  // model.
  ADD_FAILURE() << "no sample of " << className;
  return {};
}

TEST(ExtremeSizes, NoFinderSeesAFaceInAThumbnail) {
  // Text in front of a bare detector that makes it the detector of a finder, so that the last two
  // models can be searched like the others.
  const std::string qdeFinder = "qfr_QdeFaceFinder 1.00 detector = ";
  for (const std::string& model :
       {sample("face_finders", "qfr_QbfFaceFinder"), sample("face_finders", "qfr_QdeFaceFinder"),
        sample("face_finders", "qfr_FaceFinder"),
        sample("face_finders", "qfr_MultiPoseFaceDetector"),
        qdeFinder + sample("grey_detectors", "qlf_AdvancedDetector"),
        qdeFinder + sample("grey_detectors", "qlf_ChannelDetector")}) {
    // Runs in the child process of EXPECT_EXIT, so a crash on a tiny picture fails the check for
    // that model alone and the loop goes on with the next.
    const auto findNothing = [&] {
      qmx_GeneralModule finder;
      readModelText(finder, model);
      // The lower end, 90, is more than the shorter side of each picture below: 64, 1, 2 and 0.
      const float range[] = {90, 200};
      finder.execute("set range", range);
      // One finder takes the four pictures in turn, so whatever it keeps from one size meets the
      // next. The last picture has no pixels at all.
      for (const auto& [width, height] : {std::pair(64, 64), {1, 1}, {300, 2}, {0, 0}}) {
        kim_ByteImage picture(width, height);
        picture.fill(90);
        if (!findFaces(finder, recordWith(picture)).empty()) std::_Exit(2);
      }
      // The statement has to end the process itself: if it returned, EXPECT_EXIT would count that
      // as a failure. Code 0 means that no picture gave a face, 2 that one did.
      std::_Exit(0);
    };
    EXPECT_EXIT(findNothing(), testing::ExitedWithCode(0), "") << model.substr(0, 60);
  }
}

// Where a model gives two sides, one stays small, so that nothing but the limit can refuse it.
TEST(ExtremeSizes, TheImageOfOneFaceHasAtMost4096PixelsASide) {
  // Each row changes one setting of a sample by swapping the text "from" for "to". Some settings
  // count more than once towards a side, so about half the limit is enough: twice a border of 2049
  // is 4098, above 4096.
  const struct {
    const char *file, *className, *from, *to;
  } cases[] = {
      {"feature_vectors", "qfr_DirectFeatureVectorCreator", "width = 8", "width = 4098"},
      {"feature_vectors", "qfr_GaborFeatureVectorCreator", "width = 32", "width = 4097"},
      {"feature_vectors", "qfr_HighResFeatureVectorCreator", "distance = 16", "distance = 4097"},
      {"feature_vectors", "qfv_AdvancedFvc", "border = 6", "border = 2049"},
      {"feature_vectors", "qfv_PatchFvc", "radius=4", "radius=2049"},
      {"feature_vectors", "qfv_CompactFvc", "pos=(-6,", "pos=(-2049,"},
      {"feature_vectors", "qfv_CompactFvc", "16 scale margin = 0.25", "0.06 scale margin = 1000"},
      {"feature_maps", "qfs_ImageProjector", "width = 2", "width = 4097"},
      {"cue_makers", "qfh_AdvancedConverter", "distance = 8", "distance = 4097"},
      {"cue_makers", "qfh_RegionClassifier", "( 8, 9 )", "( 8, 4100 )"},
      {"face_modules", "qfr_LiveCheckModule", "work width = 16", "work width = 4097"},
      {"face_modules", "qfr_QualityFilter", "work width = 16", "work width = 8192"},
      {"face_modules", "qgc_Classifier", "border width = 1", "border width = 2045"},
      {"face_modules", "qgc_QclClassifier", "(8, 8)", "(8, 4095)"},
      {"staged_landmarks", "qlf_PatchImageTrafo", "height = 12", "height = 4097"},
      {"staged_landmarks", "qlf_LocalDetector", "scan width = 6", "scan width = 4097"},
      {"staged_landmarks", "qlf_SingleLocalDetector", "min scale = 1", "min scale = 0.005"},
      {"rectfeature", "kpi_RFLandmarker", "work width = 48", "work width = 4097"},
      {"pretemplates", "qpt_JpvPreCueCreator", "ref height = 24", "ref height = 4200"},
      {"pipeline", "kpi_AltCnv", "width = 3", "width = 4097"},
      {"pipeline", "kpi_CrpRszCnv", "height = 5", "height = 4097"},
  };
  for (const auto& [file, className, from, to] : cases) {
    const std::string model = sample(file, className);
    // The unchanged sample has to work first. Then a fatal error in the next line can only come
    // from the replaced setting.
    useObject(*objectFrom(model).object);
    EXPECT_FATAL(useObject(*objectFrom(replaced(model, from, to)).object)) << className;
  }
  const std::string trafo = sample("staged_landmarks", "qlf_PatchImageTrafo");
  // The limit itself is allowed: 4096 passes here, while the table has 4097 refused for the same
  // setting.
  useObject(*objectFrom(replaced(trafo, "height = 12", "height = 4096")).object);
}

// The first replacement turns each converter from a section to the whole picture. A width of 6000
// then passes, although the table above has 4097 refused for the unturned kpi_AltCnv.
TEST(ExtremeSizes, ConvertersOfWholePicturesMayExceedThatSide) {
  for (const std::string& model :
       {replaced(sample("pipeline", "kpi_AltCnv"), "MAIN_IMAGE_INFO", "MAIN_BYTE_IMAGE"),
        replaced(sample("pipeline", "kpi_CrpRszCnv"), "GraphBoundingBox", "kpi_WHOLE_IMAGE")})
    useObject(*objectFrom(replaced(model, "width = 3", "width = 6000")).object);
}

}  // namespace

/*
 * Runs a qqc_Converter in its four pre-template modes and checks what each one needs and leaves in
 * the record. Mode off makes a template from the face, or from the pre-template if that is all
 * there is; out puts a pre-template in place of the template; in makes the template from the
 * pre-template; restore turns it back into picture and landmarks. Most tests chain three helpers:
 * runIn sets the mode and runs the maker, onlyPreTemplateOf passes the pre-template on as bytes,
 * and itemsOf names what is left. A run changes the record that it is given, so whatever must
 * outlast the next run has to be copied first.
 */
#include <gtest/gtest.h>

#include "cue/make_cues.h"
#include "cue/maker/small_makers.h"
#include "featurevector/image_utils.h"
#include "featurevector/pretemplate/jpv_pre_cue_creator.h"
#include "featurevector/pretemplate/scl_pre_cue_creator.h"
#include "support/expect_fatal.h"
#include "support/templates.h"

namespace {

// Counts the records that it is given, approved or not.
struct CountingModule : kpi_Module {
  CountingModule() { processApprovedOnly = false; }
  void inProcess() override { ++runs; }
  int runs = 0;
};

// The names come in the order of this table, wherever the items lie in the record, so expected
// strings must follow it and keep the blank after each name.
std::string itemsOf(const kpi_CommonDCR& record) {
  std::string names;
  // Only the first pair spells out its type; the list takes its element type from it, and the bare
  // braces after it could not supply one.
  for (const auto& [id, name] : {std::pair{kpi_MAIN_BYTE_IMAGE, "picture "},
                                 {kpi_MAIN_UV_IMAGE, "colours "},
                                 {kpi_MAIN_SPATIAL_GRAPH, "landmarks "},
                                 {kpi_MAIN_VISUAL_CUE, "template "},
                                 {kpi_PRE_CUE, "pre-template "}})
    if (record.findObject(id)) names += name;
  return names;
}

// Another record with nothing but the pre-template, as an application would store and load it.
kpi_CommonDCR onlyPreTemplateOf(const kpi_CommonDCR& record) {
  // The record must already hold a pre-template, from a run in mode out. Its size is asked first,
  // since the caller provides the buffer.
  const qmx_DCR source(record);
  std::vector<char> bytes(source.preTemplateSize());
  source.getPreTemplate(bytes.data(), unsigned(bytes.size()));
  qmx_DCR loaded;
  loaded.putPreTemplate(bytes.data(), unsigned(bytes.size()));
  loaded.approved(true);
  return loaded.dcr();
}

// The mode stays set in the maker after the call. The result shares its items with the record
// passed in, which is why tests can look at either one.
kpi_CommonDCR runIn(const char* mode, qqc_Converter& maker, const kpi_CommonDCR& record) {
  EXPECT_EQ(maker.execute("set pretemplate mode", mode), 0);
  return maker.in(record).out();
}

TEST(QuantisedConverter, StampsAndNormalisesItsTemplate) {
  qqc_Converter maker = quantisedMaker();
  const kpi_CommonDCR record = runIn("off", maker, faceRecord());
  const auto& cue = record.item<qqc_Cue>(kpi_MAIN_VISUAL_CUE);
  EXPECT_EQ(cue.format, 7);
  EXPECT_EQ(cue.invNorm, 1);
  EXPECT_EQ(int32_t(cue.imageStamp),
            qfr_imageStamp(record.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE), 32000));
  EXPECT_FALSE(record.findObject(kpi_CONFIDENCE));

  qqc_Relator relator;
  RelatorText{.weights = std::vector<float>(256, 1.0f)}.readInto(relator);
  maker.normRelatorRef.setClone(relator);
  maker.setConfidence = true;
  runIn("off", maker, record);
  // The raw similarity of the template with itself, scaled by invNorm once for each side, must be
  // 1. A raw value of 4 would need an invNorm of 0.5, as 4 * 0.5 * 0.5 = 1.
  EXPECT_NEAR(relator.rawRelate(cue, cue) * cue.invNorm * cue.invNorm, 1, 1e-6);
  EXPECT_EQ(record.confidence(), 1);
}

TEST(QuantisedConverter, MakesNearlyTheSameTemplateFromThePreTemplate) {
  qqc_Relator relator;
  RelatorText{.weights = std::vector<float>(256, 1.0f)}.readInto(relator);
  qqc_Converter maker = quantisedMaker();
  maker.normRelatorRef.setClone(relator);
  // The three landmarks of this face lie in one plane of the master graph, and show no pose.
  const kpi_CommonDCR record = runIn("off", maker, faceRecord());
  // A copy, not a reference, because the run in mode out below takes the template out of this same
  // record.
  const qqc_Cue direct = record.item<qqc_Cue>(kpi_MAIN_VISUAL_CUE);
  EXPECT_EQ(itemsOf(runIn("out", maker, record)), "picture landmarks pre-template ");
  EXPECT_EQ(record.preCue()->id(), 7);

  for (const char* mode : {"in", "off"}) {
    const kpi_CommonDCR later = runIn(mode, maker, onlyPreTemplateOf(record));
    EXPECT_EQ(itemsOf(later), "template ");
    EXPECT_GT(relator.relate(later.item<qqc_Cue>(kpi_MAIN_VISUAL_CUE), direct), 0.99f);
  }
  EXPECT_EQ(itemsOf(runIn("out", maker, onlyPreTemplateOf(record))), "pre-template ");
  EXPECT_EQ(itemsOf(runIn("restore", maker, onlyPreTemplateOf(record))), "picture landmarks ");
  // The record still has the pre-template from the run in mode out. With a whole face at hand,
  // mode off makes the template from that and drops the pre-template.
  EXPECT_EQ(itemsOf(runIn("off", maker, record)), "picture landmarks template ");
}

TEST(QuantisedConverter, RestoresColours) {
  qmx_DCR colour;
  const std::vector<uint8_t> pixels(200 * 200 * 3, 90);
  colour.putImage(pixels.data(), 200, 200, qmx_RGB_BYTE_IMAGE);
  colour.setFaceCoordinates(80, 80, 120, 80, 100, 125);
  qpt_JpvPreCueCreator creator;
  creator.refGraph.setClone(qqc_masterGraph());
  qqc_Converter maker = quantisedMaker();
  // Set before the first run, since mode out fills an empty preCueCreator with a
  // qpt_SclPreCueCreator.
  maker.preCueCreator.setClone(creator);
  const kpi_CommonDCR stored = onlyPreTemplateOf(runIn("out", maker, colour.dcr()));
  EXPECT_EQ(itemsOf(runIn("restore", maker, stored)), "picture colours landmarks ");
}

TEST(QuantisedConverter, RestoresAGreyFaceWithoutTheColoursOfAnOlderPicture) {
  qqc_Converter maker = quantisedMaker();
  qmx_DCR record(onlyPreTemplateOf(runIn("out", maker, faceRecord())));
  const std::vector<uint8_t> pixels(30 * 30 * 3, 90);
  // A colour picture of another size joins the stored grey face. Restoring must replace the
  // picture and also clear the colours, or they would belong to a different image.
  record.putImage(pixels.data(), 30, 30, qmx_RGB_BYTE_IMAGE);
  EXPECT_EQ(itemsOf(runIn("restore", maker, record.dcr())), "picture landmarks ");
}

TEST(QuantisedConverter, KeepsTheFaceThatTheShippedModelsFind) {
  const auto run = [](const char* model, const qmx_DCR& record) {
    qmx_GeneralModule module;
    module.read(modelPath(model).c_str());
    return (record >> module).out();
  };
  qmx_DCR picture;
  picture.readGrayByteImage(photographPath("astronaut.pgm").c_str());
  // The inner call runs first: the eyes are looked for in the record in which the face was found.
  const qmx_DCR face = run("find_eyes.txt", run("find_faces.txt", picture));
  const Template direct = templateIn(run("make_template.txt", face));

  qqc_Converter maker = quantisedMaker();
  qmx_DCR restored(runIn("restore", maker, onlyPreTemplateOf(runIn("out", maker, face.dcr()))));
  restored.imageID(1);
  const Template later = templateIn(run("make_template.txt", restored));
  qmx_Relator relator;
  relator.read(modelPath("compare_faces.txt").c_str());
  EXPECT_GT(relator.compare(direct.data(), later.data()), 0.999f);
}

TEST(QuantisedConverter, RefinesOnlyThePreTemplatesOfOtherMakers) {
  qqc_Converter maker = quantisedMaker();
  const auto landmarker = krt_new<CountingModule>();
  // Shares the object instead of cloning it, so that the count read below is the one that the
  // maker raises.
  maker.lmRef.object = landmarker;
  const kpi_CommonDCR record = runIn("out", maker, faceRecord());
  runIn("in", maker, onlyPreTemplateOf(record));
  // The one run comes from mode out. Mode in adds none, because the pre-template carries id 7, the
  // format of this maker; with format 8 the same pre-template counts as foreign and its landmarks
  // are refined.
  EXPECT_EQ(landmarker->runs, 1);
  maker.cueFormatId = 8;
  runIn("in", maker, onlyPreTemplateOf(record));
  EXPECT_EQ(landmarker->runs, 2);
}

TEST(QuantisedConverter, NeedsAWholeFaceOrAPreTemplate) {
  qqc_Converter maker = quantisedMaker();
  EXPECT_FATAL(runIn("in", maker, faceRecord()));
  for (const int32_t missing : {kpi_MAIN_BYTE_IMAGE, kpi_MAIN_SPATIAL_GRAPH}) {
    // The pre-template stays in the record, yet half a face is fatal: mode off does not fill the
    // gap from it. Each pass needs a new record, as the removal changes it.
    const kpi_CommonDCR record = runIn("out", maker, faceRecord());
    record.items().remove(missing);
    EXPECT_FATAL(runIn("off", maker, record));
  }
}

TEST(QuantisedConverter, AnswersCommands) {
  qqc_Converter maker = quantisedMaker();
  // This command answers with the address of an integer, passed as a number, whereas setting the
  // mode answers 0 for success.
  EXPECT_EQ(*reinterpret_cast<int32_t*>(maker.execute("get template id", nullptr)), 7);
  maker.execute("set pretemplate mode", "Restored");
  EXPECT_EQ(maker.preCueMode, qqc_PRE_CUE_RESTORE);
  // Mode restore needs no creator and leaves the reference empty; mode out then makes one with its
  // reference graph.
  EXPECT_FALSE(maker.preCueCreator);
  maker.execute("set pretemplate mode", "OUT");
  const auto& creator = maker.preCueCreator.as<qpt_SclPreCueCreator>();
  EXPECT_EQ(creator.refGraph.as<kgp_SpatialGraph>().nodeCount(), 68);
  // The cast gives all three words one type; a bare nullptr would keep the list from having one.
  // Capitals and the form Restored are accepted above, but offline does not pass for off.
  for (const char* word : {"offline", "", static_cast<const char*>(nullptr)})
    EXPECT_FATAL(maker.execute("set pretemplate mode", word));
  EXPECT_FALSE(maker.canExecute("reset"));
}

}  // namespace

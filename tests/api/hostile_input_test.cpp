// Files and blobs that must not harm the application.
#include <gtest/gtest.h>
#include <idrel/face.h>

#include <ctime>
#include <filesystem>
#include <list>
#include <string>

#include "detector/local_detector_combinators.h"
#include "kernel/basic/object_fref.h"
#include "kernel/basic/object_list.h"
#include "kernel/basic/string_list.h"
#include "kernel/basic/value_objs.h"
#include "patchfeature/landmark/local_detector.h"
#include "pipeline/module.h"
#include "support/children.h"
#include "support/expect_fatal.h"
#include "support/faces.h"
#include "support/stream_forms.h"
#include "support/temporary_file.h"

namespace {

std::string bmp(int32_t headerSize, int32_t width, int32_t height, int32_t bits) {
  const int32_t words[13] = {0, 0, 54, headerSize, width, height, bits << 16 | 1};
  return "BM" + std::string(reinterpret_cast<const char*>(words), sizeof words) +
         std::string(16, 'x');
}

TEST(HostileInput, PicturesThatCannotBeReadAreFatal) {
  const std::pair<const char*, std::string> cases[] = {
      {"text.bmp", std::string(100, 't')},     {"top-down.bmp", bmp(40, 2, -2, 24)},
      {"long-header.bmp", bmp(124, 2, 2, 24)}, {"32-bits.bmp", bmp(40, 2, 2, 32)},
      {"huge.bmp", bmp(40, 20000, 20000, 24)}, {"huge.pgm", "P5 46000 46000 255\n"},
      {"huge.ppm", "P6 5000 5000 255\n"},
  };
  for (const auto& [name, bytes] : cases) {
    const TemporaryFile file(name, bytes);
    EXPECT_FATAL(qmx_DCR().readGrayByteImage(file.path.c_str())) << name;
    EXPECT_FATAL(qmx_DCR().readImage(file.path.c_str())) << name;
  }
}

TEST(HostileInput, SixteenBitSamplesAreRefusedWithTheReason) {
  const auto read = [](const TemporaryFile& file) {
    qmx_setWarningHandler([](const char* text) { std::fputs(text, stderr); });
    qmx_DCR().readImage(file.path.c_str());
  };
  const TemporaryFile grey("deep.pgm", "P5 2 1 256\n" + std::string(4, 1));
  const TemporaryFile colour("deep.ppm", "P6 2 1 65535\n" + std::string(12, 1));
  EXPECT_EXIT(read(grey), testing::ExitedWithCode(1), "16 bits.*fatal error");
  EXPECT_EXIT(read(colour), testing::ExitedWithCode(1), "16 bits.*fatal error");
}

TEST(HostileInput, APictureThatIsCutShortGivesAWarning) {
  static int warnings = 0;
  qmx_setWarningHandler([](const char*) { ++warnings; });
  qmx_DCR record;
  record.readImage(TemporaryFile("short.bmp", bmp(40, 8, 8, 24)).path.c_str());
  qmx_setWarningHandler(nullptr);
  EXPECT_EQ(warnings, 1);
  EXPECT_EQ(record.imageHeight(), 8);
}

TEST(HostileInput, RowsWithoutPixelsTakeNoTime) {
  const TemporaryFile file("rows.pgm", "P5 0 2147483647 255\n");
  const auto readAndWrite = [&] {
    ::alarm(2);
    qmx_DCR record;
    record.readGrayByteImage(file.path.c_str());
    written(record.dcr());
    record.readImage(file.path.c_str());
    written(record.dcr());
    std::_Exit(0);
  };
  EXPECT_EXIT(readAndWrite(), testing::ExitedWithCode(0), "");
}

TEST(HostileInput, OnlyFilesMayNameFiles) {
  kbs_ObjectFRef picture;
  picture.link.setName(photographPath("group.pgm").c_str());
  const std::string reference = written(picture, ksm_BINARY);

  // A record whose picture is the reference.
  qmx_DCR record;
  kbs_ObjectRef& item = record.dcr().itemRef(kpi_MAIN_BYTE_IMAGE);
  item.setClone(kbs_IntObj(5));
  std::string blob = written(record.dcr(), ksm_BINARY);
  const std::string placeholder = written(item, ksm_BINARY);
  blob.replace(blob.find(placeholder), placeholder.size(), reference);

  EXPECT_FATAL(record.read(blob.data(), unsigned(blob.size())));
  EXPECT_FATAL(record.putPreTemplate(reference.data(), unsigned(reference.size())));
  record.read(TemporaryFile("record", blob).path.c_str());
  EXPECT_GT(record.imageWidth(), 100);
}

// In place of its own form, a list also reads a list of file names.
TEST(HostileInput, AListInABlobMayNotNameFiles) {
  kbs_StringListObj names;
  names.list.append(photographPath("group.pgm").c_str());

  qmx_DCR record;
  const auto& holder = record.dcr().make<qde_LocalDetectorSequence>(kpi_MAIN_BYTE_IMAGE);
  std::string blob = written(record.dcr(), ksm_BINARY);
  const std::string list = written(holder.sequence, ksm_BINARY);
  blob.replace(blob.find(list), list.size(), written(names, ksm_BINARY));

  EXPECT_FATAL(record.read(blob.data(), unsigned(blob.size())));
  record.read(TemporaryFile("record", blob).path.c_str());
  EXPECT_EQ(record.dcr().item<qde_LocalDetectorSequence>(kpi_MAIN_BYTE_IMAGE).sequence.size(), 1);
}

TEST(HostileInput, FailuresLeaveNoFilesOpen) {
  const TemporaryFile inner("inner.txt", "kbs_NoSuchClass");
  const TemporaryFile outer("outer.txt", '"' + inner.path + '"');
  const auto openFiles = [] {
    return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
  };
  const auto work = [&](int) {
    const auto before = openFiles();
    if (survives([&] { qmx_GeneralModule().read(outer.path.c_str()); })) shared().fail("was read");
    if (openFiles() != before) shared().fail("files stay open");
  };
  inChildren(1, work, [](int) { return "a damaged model"; });
}

std::string nestedLists(int depth) {
  std::string text;
  for (int i = 0; i < depth; ++i) text += "kbs_ObjectList ";
  for (int i = 0; i < depth; ++i) text += "end_of_list ";
  return text;
}

std::string nestedModules(int depth) {
  std::string text;
  for (int i = 0; i < depth; ++i)
    text = "kpi_ModuleList kpi_ModuleList version = 2.00 module list mode = SelectFirstApproval " +
           text + " end_of_list";
  return text;
}

std::string recordWith(const std::string& item) {
  return "kpi_CommonDCR status = 0X81000000 kbs_ObjectSet id = 45065 " + item + " end_of_list";
}

TEST(HostileInput, ObjectsFromStrangersNest32Deep) {
  const TemporaryFile record("record", recordWith(nestedLists(32)));
  const TemporaryFile deepRecord("record", recordWith(nestedLists(33)));
  const TemporaryFile preTemplate("pre-template", nestedLists(32));
  const TemporaryFile deepPreTemplate("pre-template", nestedLists(33));
  qmx_DCR().read(record.path.c_str());
  EXPECT_FATAL(qmx_DCR().read(deepRecord.path.c_str()));
  qmx_DCR().readPreTemplate(preTemplate.path.c_str());
  EXPECT_FATAL(qmx_DCR().readPreTemplate(deepPreTemplate.path.c_str()));
}

TEST(HostileInput, ADamagedRecordLeavesModelsTheirLimits) {
  const auto work = [model = nestedModules(33)](int) {
    if (survives([] { qmx_DCR().read("damaged", 7); })) shared().fail("was read");
    if (!survives([&] { qmx_GeneralModule().read(model.data(), unsigned(model.size())); }))
      shared().fail("the model is refused");
  };
  inChildren(1, work, [](int) { return "a model after a damaged record"; });
}

TEST(HostileInput, FilesThatARecordNamesKeepItsLimits) {
  const struct {
    int files;
    int depth;
    bool inFileList;  // which loads its files when it is copied
    bool isRead;
  } cases[] = {{3, 32, false, true},
               {4, 1, false, false},
               {1, 33, false, false},
               {3, 1, true, true},
               {4, 1, true, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.files) + " files");
    std::list<TemporaryFile> chain;
    std::string text = nestedLists(c.depth);
    for (int i = 0; i < c.files; ++i) {
      chain.emplace_back("part" + std::to_string(i), text);
      text = '"' + chain.back().path + '"';
      if (c.inFileList) text = "kbs_ObjectFList " + text + " end_of_list";
    }
    const TemporaryFile naming("naming", recordWith(text));
    const auto readAndCopy = [&] {
      qmx_DCR record;
      record.read(naming.path.c_str());
      qmx_DCR().copy(record);
    };
    if (c.isRead)
      readAndCopy();
    else
      EXPECT_FATAL(readAndCopy());
  }
}

// Read in the plainest way, each of these takes many seconds or most of the memory.
TEST(HostileInput, SmallRecordsCostLittle) {
  const auto repeated = [](int count, const std::function<std::string(int)>& part) {
    std::string text;
    for (int i = 0; i < count; ++i) text += part(i);
    return text;
  };
  const auto number = [](int n) { return std::to_string(n); };
  constexpr int nodes = 600;
  qpf_LocalDetector detector;
  detector.nodes.setSize(160000);
  for (int i = 0; i < detector.nodes.size(); ++i)
    for (kbs_StringList* labels : {&detector.labels1, &detector.labels2, &detector.labels3})
      labels->append(i % 2 == 0 ? "-" : "x");
  qpf_LocalDetector manyFeatures;
  manyFeatures.featureArr.create(kbs_ObjectArr::descriptor());
  manyFeatures.featureArr.as<kbs_ObjectArr>().setSize(150000);
  const std::pair<const char*, std::string> cases[] = {
      {"ids in descending order",
       "kbs_ObjectSet " + repeated(150000, [&](int i) { return "id = " + number(-i) + " NULL "; }) +
           "end_of_list"},
      {"names in descending order",
       "kbs_IntAssoc " +
           repeated(150000, [&](int i) { return "1 = " + number(900000 - i) + "\n"; }) +
           "end_of_list"},
      {"many edges",
       "kgp_SpatialGraph 1.01 raw tag = \"\" spatial tag = \"\" principal mat = "
       "kts_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) ) nodes: " +
           repeated(nodes, [](int) { return "id = 1 bf = 1 pos = ( 0, 0, 0 ) "; }) +
           "end_of_nodes edges: " +
           repeated(nodes * nodes / 2,
                    [&](int i) {
                      return "connection " + number(i / nodes) + ", " + number(i % nodes) + " ";
                    }) +
           "end_of_edges"},
      {"many marked nodes", written(detector)},
      {"many left nodes",
       "qde_LocalPoseDetector 1.00 detector = NULL node id map = kbs_IntAssoc " +
           repeated(200000, [&](int i) { return number(i) + "=Left\n"; }) +
           "-1=Right\nend_of_list enforce pan symmetry = true tilt dev = 1 pan dev = 1 "},
      {"many detectors in one",
       "qpf_LocalDetector 1.00 kbs_ObjectList " + written(manyFeatures) +
           repeated(5000, [text = written(qpf_LocalDetector())](int) { return text; }) +
           "end_of_list weighted position = false reset undetected positions = false "
           "keep input nodes = false compact features = false min contrast = 0 "
           "shape map = NULL ref pose = ( 0, 0, 0 ) "},
      {"arrays that ask for what is left",
       repeated(30, [](int) { return "kbs_ObjectArr size = 1900000 "; }) +
           std::string(2000000, ' ')},
  };
  const auto work = [&](int i) {
    const TemporaryFile file("costly", recordWith(cases[i].second));
    const auto megabytes = [] {
      rusage usage = {};
      ::getrusage(RUSAGE_SELF, &usage);
      return usage.ru_maxrss / 1024;
    };
    const auto before = megabytes();
    const std::clock_t start = std::clock();
    const bool read = survives([&] { qmx_DCR().read(file.path.c_str()); });
    if (std::clock() - start > 3 * CLOCKS_PER_SEC) shared().fail("takes too long");
    if (megabytes() - before > 250) shared().fail("takes too much memory");
    if (!read && i + 1 < int(std::size(cases))) shared().fail("is refused");
  };
  inChildren(int(std::size(cases)), work, [&](int i) { return std::string(cases[i].first); });
}

TEST(HostileInput, NestingEndsBeforeASmallStack) {
  constexpr int depths[] = {50, 200, 400, 600, 800, 1200, 1600, 2000, 2990};
  const auto work = [&](int i) {
    const std::string text = nestedLists(depths[i]);
    const auto readCopyAndWrite = [&] {
      kbs_ObjectRef list;
      readFrom(text, list);
      written(kbs_ObjectRef(list), ksm_BINARY);
    };
    if (!survives(readCopyAndWrite, 512 << 10) && i == 0) shared().fail("a small tree is refused");
    if (!survives(readCopyAndWrite, 32 << 20)) shared().fail("refused in spite of a large stack");
  };
  inChildren(int(std::size(depths)), work, [&](int i) { return std::to_string(depths[i]); });
}

TEST(HostileInput, NestedModulesAreReadCopiedAndRunOnASmallStack) {
  const auto work = [](int i) {
    const std::string text = nestedModules(20 + 150 * i);
    const auto readCopyAndRun = [&] {
      qmx_GeneralModule module;
      module.read(text.data(), unsigned(text.size()));
      qmx_GeneralModule copy(module);
      (qmx_DCR() >> copy).out();
    };
    if (!survives(readCopyAndRun, 512 << 10) && i == 0) shared().fail("a small tree is refused");
  };
  inChildren(10, work, [](int i) { return "case " + std::to_string(i); });
}

}  // namespace

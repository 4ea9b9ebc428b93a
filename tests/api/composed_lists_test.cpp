// Lists that products compose from many modules, run as an application does it.
#include <gtest/gtest.h>
#include <idrel/face.h>

#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "pipeline/common_dcr.h"
#include "support/faces.h"
#include "support/model_text.h"
#include "support/templates.h"

namespace {

std::string module(const std::string& name, const std::string& rest, bool approvedOnly = true) {
  return name + " kpi_Module version = 2.01 module id = 0 process approved only = " +
         (approvedOnly ? "true\n" : "false\n") + rest + "\n";
}

std::string list(const std::string& modules, const char* mode = "kpi_SEQUENTIAL_PROCESSING") {
  return module("kpi_ModuleList",
                "kpi_ModuleList version = 2.00 module list mode = " + std::string(mode) + "\n" +
                    modules + "end_of_list",
                false);
}

std::string items(const std::string& entries) {
  return module("kpi_CopyCnv", "kpi_CopyCnv version = 2.00\n" + entries + "\nend_of_list");
}

std::string crop(const std::string& outImage) {
  return module("kpi_CrpRszCnv",
                "kpi_CrpRszCnv version = 2.00 action type = Fallback "
                "image section type = GraphBoundingBox group id mask = 0XFFFFFFFF\n"
                "sub bounding box: vecMin = ( 0, 0 ) vecMax = ( 1, 1 ) "
                "width = 160 height = 160 object size ratio = 0.45\n"
                "in image id = kpi_MAIN_BYTE_IMAGE in image info id = kpi_MAIN_IMAGE_INFO "
                "in graph id = kpi_MAIN_SPATIAL_GRAPH\n"
                "out image id = " +
                    outImage +
                    " out image info id = kpi_MAIN_IMAGE_INFO "
                    "out graph id = kpi_MAIN_SPATIAL_GRAPH");
}

std::string fused(const std::string& modules, bool approvedOnly = true) {
  return module("qfr_FusedConverter",
                "1.00\nconverter list = kbs_ObjectList\n" + modules + "end_of_list", approvedOnly);
}

std::string shipped(const std::string& name) { return "\"" + modelPath(name) + "\"\n"; }

std::string finder(const char* approvedOnly = "true") {
  std::ifstream file(modelPath("find_faces.txt"));
  return replaced({std::istreambuf_iterator<char>(file), {}}, "approved only = false",
                  std::string("approved only = ") + approvedOnly);
}

std::vector<uint8_t> pixelsOf(const qmx_DCR& record) {
  std::vector<uint8_t> rgb(size_t(record.imageSize(qmx_RGB_BYTE_IMAGE, nullptr, nullptr)));
  record.getImage(qmx_RGB_BYTE_IMAGE, nullptr, nullptr, rgb.data(), int(rgb.size()));
  return rgb;
}

void putColourPhotograph(const std::string& name, qmx_DCR& record) {
  qmx_DCR grey;
  grey.readGrayByteImage(photographPath(name).c_str());
  std::vector<uint8_t> rgb = pixelsOf(grey);
  for (size_t i = 0; i < rgb.size(); i += 3) rgb[i] = uint8_t(rgb[i] / 2 + 60);
  record.putImage(rgb.data(), unsigned(grey.imageWidth()), unsigned(grey.imageHeight()),
                  qmx_RGB_BYTE_IMAGE);
  record.imageID(1);
}

qmx_DCR colourPhotograph(const std::string& name) {
  qmx_DCR record;
  putColourPhotograph(name, record);
  return record;
}

constexpr unsigned oneTemplate = 1452;

struct ComposedList {
  const char* what;
  std::string modules;
  unsigned templateSize = oneTemplate;
  bool keepsPicture = true;  // with its colours
};

std::vector<ComposedList> composedLists() {
  const std::string eyes = shipped("find_eyes.txt");
  const std::string maker = shipped("make_template.txt");
  const std::string equaliser =
      module("kpi_HstEquCnv",
             "kpi_HstEquCnv version = 2.00 action type = Enforce image section type = WholeImage\n"
             "in image id = kpi_MAIN_BYTE_IMAGE in image info id = kpi_MAIN_IMAGE_INFO\n"
             "out image id = kpi_MAIN_BYTE_IMAGE out image info id = kpi_MAIN_IMAGE_INFO\n"
             "histogram equalization: kim_HistEqualization 1.00");
  const std::string equaliseOnce = replaced(equaliser, "Enforce", "Waive");
  const std::string turnUpright =
      module("kpi_PosCorCnv",
             "kpi_PosCorCnv version = 2.00\n"
             "in image id = kpi_MAIN_BYTE_IMAGE in image info id = kpi_MAIN_IMAGE_INFO "
             "in spatial graph id = kpi_MAIN_SPATIAL_GRAPH\n"
             "out image id = kpi_MAIN_BYTE_IMAGE out image info id = kpi_MAIN_IMAGE_INFO "
             "out spatial graph id = kpi_MAIN_SPATIAL_GRAPH");
  const std::string face = finder() + eyes;
  const std::string shareMain = items("reference kpi_MAIN_BYTE_IMAGE to kpi_TEMP_IMAGE");
  const std::string refuse = module(
      "kpi_StatusCnv", "kpi_StatusCnv version = 2.00 status AND = 0X7FFFFFFF status XOR = 0X0");
  return {
      {"nothing between", face + maker},
      {"an equalised picture", finder() + equaliser + eyes + maker, oneTemplate, false},
      {"a picture that is equalised unless it has been", finder() + equaliseOnce + eyes + maker,
       oneTemplate, false},
      {"a picture that is turned upright where it isn't", face + turnUpright + maker},
      {"a picture under two ids, cropped", shareMain + face + crop("kpi_TEMP_IMAGE") + maker,
       oneTemplate, false},
      {"a picture shared by the first of two lists that are tried",
       face + items("copy kpi_MAIN_BYTE_IMAGE to kpi_USER1") + crop("kpi_MAIN_BYTE_IMAGE") +
           list(list(items("reference kpi_MAIN_BYTE_IMAGE to kpi_USER1") + maker) + list(maker),
                "kpi_SELECT_HIGHEST_CONFIDENCE"),
       oneTemplate, false},
      {"a picture that is put aside and comes back",
       face + maker + items("copy kpi_MAIN_BYTE_IMAGE to kpi_TEMP_IMAGE") +
           crop("kpi_MAIN_BYTE_IMAGE") + items("copy kpi_TEMP_IMAGE to kpi_MAIN_BYTE_IMAGE")},
      {"a picture that comes back and stays under both ids",
       face + maker + items("copy kpi_MAIN_BYTE_IMAGE to kpi_TEMP_IMAGE") +
           crop("kpi_MAIN_BYTE_IMAGE") + items("reference kpi_TEMP_IMAGE to kpi_MAIN_BYTE_IMAGE")},
      {"three parts, of which one makes no template", face + fused(maker + equaliser + maker),
       20 + 3 * oneTemplate, false},
      {"a twin without a second maker",
       face +
           module("qfh_TwinConverter", "1.00\ncnv 1 ref = " + maker + "cnv 2 ref = " + equaliser),
       12 + 2 * oneTemplate, false},
      {"a part that finds the face itself",
       refuse + fused(list(finder("false") + eyes + maker), false), 20 + oneTemplate},
      {"a twin whose first maker finds the face itself",
       refuse + module("qfh_TwinConverter",
                       "1.00\ncnv 1 ref = " + list(finder("false") + eyes + maker) +
                           "cnv 2 ref = " + equaliser,
                       false),
       12 + 2 * oneTemplate, false},
      {"a part with another finder", finder() + fused(list(face + maker), false), 20 + oneTemplate},
  };
}

// The application fetches the three faces of a photograph, one after the other, and then puts the
// photograph into the same record again. `known` has their templates, or gets them from the first
// list.
void expectAllFaces(const ComposedList& composed, std::vector<Template>& known) {
  qmx_Relator relator;
  relator.read(modelPath("compare_faces.txt").c_str());
  qmx_GeneralModule model;
  readModelText(model, list(composed.modules));
  const std::vector<uint8_t> photograph = pixelsOf(colourPhotograph("group.pgm"));
  std::vector<Template> inNewRecord;
  qmx_DCR record;
  for (const bool usedBefore : {false, true}) {
    putColourPhotograph("group.pgm", record);
    for (size_t i = 0; i < 3; ++i) {
      record.imageID(int(i) + 7);
      const qmx_DCR result = (record >> model).out();
      ASSERT_TRUE(result.approved());
      EXPECT_EQ(result.imageID(), int(i) + 7);
      ASSERT_EQ(result.templateSize(), composed.templateSize);
      if (known.size() == i) known.push_back(templateIn(result));
      if (composed.templateSize == oneTemplate) {
        EXPECT_GT(relator.compare(known[i].data(), templateIn(result).data()), 0.99f);
      }
      if (!usedBefore) inNewRecord.push_back(templateIn(result));
      EXPECT_EQ(templateIn(result), inNewRecord[i]) << i;
      EXPECT_EQ(pixelsOf(result) == photograph, composed.keepsPicture);
      record.approved(false);
    }
  }
  // A new picture does not get the faces that still wait.
  EXPECT_TRUE((colourPhotograph("group.pgm") >> model).out().approved());
  EXPECT_FALSE((colourPhotograph("bricks.pgm") >> model).out().approved());
}

TEST(ComposedLists, MakeTheTemplateOfEachFace) {
  std::vector<Template> known;
  for (const ComposedList& composed : composedLists()) {
    SCOPED_TRACE(composed.what);
    expectAllFaces(composed, known);
  }
}

bool isColoured(const qmx_DCR& record) {
  const std::vector<uint8_t> rgb = pixelsOf(record);
  for (size_t i = 0; i < rgb.size(); i += 3)
    if (rgb[i] != rgb[i + 1]) return true;
  return false;
}

TEST(ComposedLists, StoreTheColoursOfAPhotographOnlyTogetherWithIt) {
  qmx_GeneralModule bringBack;
  readModelText(bringBack, list(items("copy kpi_USER1 to kpi_MAIN_BYTE_IMAGE")));
  for (const bool together : {false, true}) {
    qmx_GeneralModule model;
    readModelText(model, list(finder() + shipped("find_eyes.txt") +
                              items(together ? "copy kpi_MAIN_BYTE_IMAGE to kpi_USER1" : "") +
                              crop("kpi_MAIN_BYTE_IMAGE")));
    const qmx_DCR result = (colourPhotograph("group.pgm") >> model).out();
    qmx_DCR copy, read;
    copy.copy(result);
    std::vector<uint8_t> block(1000000);
    const int size = result.write(block.data(), unsigned(block.size()));
    EXPECT_LT(size, 4 * (160 * 160 + (together ? 500 * 195 : 0)) + 4000);
    read.read(block.data(), unsigned(size));
    for (const qmx_DCR& stored : {copy, read}) {
      EXPECT_EQ(stored.dcr().items().contains(kpi_MAIN_UV_IMAGE), together);
      if (together) {
        EXPECT_TRUE(isColoured((stored >> bringBack).out()));
      }
    }
  }
}

}  // namespace

#include "pipeline/visual_cue_converter.h"

#include <gtest/gtest.h>

#include "cue/cue_arr.h"
#include "cue/cue_image.h"
#include "cue/float_cue.h"
#include "cue/id_cue.h"
#include "cue/trafo.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "kernel/runtime/module_registry.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

// Its cues are the grey values.
struct GreyImage : kvc_CueImage {
  static const kbs_ClassId& descriptor() {
    static kbs_ModuleId module(1, "Test", "te");
    module.factory = [](uint32_t) -> kbs_Object* { return new GreyImage; };
    static kbs_ClassId own = kvc_CueImage::descriptor();
    own.id = 0x1fff;
    own.base = &kvc_CueImage::descriptor();
    own.module = &module;
    return own;
  }
  static inline int made = 0;
  GreyImage() { ++made; }

  kim_ByteImage image;
  mutable kvc_FloatCue cue;

  const kbs_ClassId& classId() const override { return descriptor(); }
  int32_t width() const override { return image.width(); }
  int32_t height() const override { return image.height(); }
  const kvc_Cue& cueAt(float x, float y) const override {
    cue.vec.setSize(1);
    cue.vec[0] = image(int32_t(x), int32_t(y));
    return cue;
  }
};

struct GreyTrafo : kvc_Trafo {
  bool matches(const kvc_Trafo&) const override { return true; }
  const kbs_ClassId& cueImageClass() const override { return GreyImage::descriptor(); }
  void transform(const kim_Image& image, kvc_CueImage& out) override {
    static_cast<GreyImage&>(out).image.assign(image);
  }
};

float firstValue(const kvc_Cue& cues) {
  return static_cast<const kvc_FloatCue&>(kbs_as<kvc_CueArr>(cues).element(0)).vec[0];
}

TEST(VisualCueConverter, PutsATemplateOfTheLandmarksIntoTheRecord) {
  kpi_CommonDCR record;
  const auto image = krt_new<kim_ByteImage>(4, 4);
  image->fill(3);
  record.setImage(image);
  record.setImageId(5);
  record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).appendNode()->position = {1, 2, 0};

  kpi_VisualCueCnv converter;
  EXPECT_FATAL(converter.in(record));
  converter.trafoRef.object = krt_new<GreyTrafo>();
  for (const int32_t grey : {7, 9}) {
    (*image)(1, 2) = uint8_t(grey);
    converter.in(record);
    const auto& found = record.item<kvc_IdCue>(kpi_MAIN_VISUAL_CUE);
    EXPECT_EQ(found.id, 5);
    EXPECT_EQ(firstValue(found.cue.as<kvc_Cue>()), grey);
  }
  EXPECT_EQ(GreyImage::made, 1);

  kpi_VisualCueCnv withCue;
  withCue.trafoRef.object = converter.trafoRef.object;
  withCue.outCueRef.object = krt_new<kvc_CueArr>();
  withCue.in(record);
  EXPECT_EQ(firstValue(withCue.outCueRef.as<kvc_Cue>()), 9);
  record.items().remove(kpi_MAIN_SPATIAL_GRAPH);
  EXPECT_FATAL(converter.in(record));
}

TEST(VisualCueConverter, ReadsItsEarlierForms) {
  kpi_VisualCueCnv converter;
  readFrom(
      "kpi_VisualCueCnv kpi_VisualCueCnv version = 1.01\ntrafo ref = NULL\n"
      "out cue name = \"kvc_IdCue\"",
      converter);
  EXPECT_TRUE(converter.outCueRef.as<kvc_IdCue>().id == 0);
  readFrom("kpi_VisualCueCnv kpi_VisualCueCnv version = 1.00\ntrafo ref = NULL", converter);
  EXPECT_TRUE(bool(converter.outCueRef));
}

}  // namespace

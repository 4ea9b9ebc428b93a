/*
 * Checks two modules that change a record in place: one copies, references and removes items by
 * written commands, the other fits a source object to a reference and carries listed items along
 * with the resulting map. Since records share their items when copied, the tests can ignore the
 * module's output and look at the record they passed in. Converters are set up either from text or
 * through their fields, and their written forms are checked as well.
 */
#include <gtest/gtest.h>

#include "geometry/cluster2d.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "image/image_info.h"
#include "kernel/basic/value_objs.h"
#include "pipeline/affine_converter.h"
#include "pipeline/copy_converter.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

const std::string moduleText =
    "kpi_Module version =    2.01 \nmodule id =             0\nprocess approved only = false\n";

// The records here are not approved, so the module is told to take those too.
kpi_CommonDCR runOn(kpi_Module& module, const kpi_CommonDCR& record) {
  module.processApprovedOnly = false;
  return module.in(record).out();
}

// The text given starts at the converter's own part; reading accepts it without the kpi_Module
// part that the written form has.
kpi_CommonDCR runText(kpi_Module& module, const std::string& text, const kpi_CommonDCR& record) {
  readFrom(module.classId().name + (" " + text), module);
  return runOn(module, record);
}

void addNodes(kgp_SpatialGraph& graph, std::initializer_list<kts_Float3DVec> points) {
  for (const kts_Float3DVec& p : points) {
    kgp_SpatialNode* node = graph.appendNode();
    // The count is taken after the node is added, so ids start at 1.
    node->id = graph.nodeCount();
    node->position = p;
  }
}

TEST(CopyConverter, RearrangesItems) {
  kpi_CommonDCR record;
  record.make<kbs_IntObj>(kpi_USER1).value = 1;
  record.make<kbs_FloatObj>(kpi_USER2);
  const krt_TmplPtr<kbs_Object> source = record.findObject(kpi_USER1);
  kpi_CopyCnv converter;
  // Commands run in the order written, so kpi_USER1 can be removed once it has been copied and
  // referenced. Names may lack their prefix, the word "to" may be left out, and words after the
  // last name are ignored.
  runText(converter,
          "kpi_CopyCnv version = 2.00\n"
          "copy User1 kpi_USER2\n"
          "reference kpi_USER1 to kpi_USER3\n"
          "remove kpi_USER1 and more\n"
          "end_of_list",
          record);
  EXPECT_FALSE(record.items().contains(kpi_USER1));
  EXPECT_EQ(record.findObject(kpi_USER3), source.get());
  // kpi_USER3 is the source object itself, while kpi_USER2 is a copy and keeps its 1.
  record.item<kbs_IntObj>(kpi_USER3).value = 2;
  EXPECT_EQ(record.item<kbs_IntObj>(kpi_USER2).value, 1);
  EXPECT_FATAL(runOn(converter, record));  // the source is gone

  // The first command makes User1 and User3 the same object. The second copies that object onto
  // its own place, and must put a new one there, or the 3 written below would show in both.
  kpi_CopyCnv separator;
  runText(separator,
          "kpi_CopyCnv version = 2.00\nreference User3 User1\ncopy User3 User1\nend_of_list",
          record);
  record.item<kbs_IntObj>(kpi_USER3).value = 3;
  EXPECT_EQ(record.item<kbs_IntObj>(kpi_USER1).value, 2);

  converter.processApprovedOnly = false;
  expectForm("kpi_CopyCnv \n" + moduleText +
                 "kpi_CopyCnv version = 2.00 \n"
                 "copy      kpi_USER1\tto kpi_USER2\n"
                 "reference kpi_USER1\tto kpi_USER3\n"
                 "remove    kpi_USER1\n"
                 "end_of_list\n"
                 "#### END OF kpi_CopyCnv ####\n",
             converter);
  // An empty line, a command in capitals, a missing destination and an unknown item are each
  // refused while reading.
  for (const char* line : {"\n", "Copy User1 User2\n", "copy User1\n", "remove nothing\n"})
    EXPECT_FATAL(
        readFrom(std::string("kpi_CopyCnv kpi_CopyCnv version = 2.00\n") + line, converter));
}

TEST(AffineConverter, MovesItemsIntoTheReferenceFrame) {
  kpi_CommonDCR record;
  auto& image = record.make<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  image.setSize(8, 8);
  for (int32_t i = 0; i < 64; ++i) image.data()[i] = uint8_t(i);
  addNodes(record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH),
           {{2, 2, 1}, {6, 2, 0}, {4, 6, 0}});
  record.make<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO);

  kpi_AltCnv converter;
  // The reference nodes are the source nodes moved by (-2, -2), so the fit is a pure shift: scale
  // 1 and x offset -2.
  auto reference = krt_new<kgp_SpatialGraph>();
  addNodes(*reference, {{0, 0, 0}, {4, 0, 0}, {2, 4, 0}});
  converter.dstRefObjRef.link.object = reference;
  const kpi_ObjectId moved[][2] = {{kpi_MAIN_IMAGE_INFO, kpi_MAIN_IMAGE_INFO},
                                   {kpi_MAIN_BYTE_IMAGE, kpi_TEMP_IMAGE},
                                   {kpi_MAIN_POI_CLUSTER, kpi_TEMP_POI_CLUSTER},  // absent
                                   {kpi_MAIN_SPATIAL_GRAPH, kpi_TEMP_SPATIAL_GRAPH}};
  for (const auto& ids : moved) {
    converter.srcObjIds.append(ids[0]);
    converter.dstObjIds.append(ids[1]);
  }
  converter.width = converter.height = 4;
  runOn(converter, record);

  const auto& map = record.item<kts_Float3DAlt>(kpi_TEMP_ALT);
  EXPECT_NEAR(map.vec.x, -2, 1e-5);
  EXPECT_NEAR(map.mat.m00, 1, 1e-5);
  EXPECT_NEAR(map.mat.m22, 1, 0);
  const auto& small = record.item<kim_ByteImage>(kpi_TEMP_IMAGE);
  ASSERT_EQ(small.size(), 16);
  // Pixel (1, 1) of the small image comes from (1 + 2, 1 + 2) in the source, whose value is 3 * 8
  // + 3 = 27. One grey level is allowed for interpolation.
  EXPECT_NEAR(small(1, 1), image(3, 3), 1);
  const auto& graph = record.item<kgp_SpatialGraph>(kpi_TEMP_SPATIAL_GRAPH);
  EXPECT_NEAR(graph.node(2).position.y, 4, 1e-5);
  // Height is not changed by the fit, and the source graph below keeps its place, as its
  // destination is another id.
  EXPECT_EQ(graph.node(0).position.z, 1);
  EXPECT_EQ(record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).node(0).position.x, 2);
  EXPECT_FALSE(record.items().contains(kpi_TEMP_POI_CLUSTER));
  const auto& info = record.item<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO);
  // The information comes first in the list and the graph last, yet its box is that of the moved
  // graph. Its polygon has three corners, as the graph has three nodes.
  EXPECT_TRUE(info.boundingBox == graph.boundingBox(kgp_ALL_NODES));
  EXPECT_EQ(info.boundingPolygon.size(), 3);
}

TEST(AffineConverter, FitsEveryPairOfThingsWithAnExtent) {
  // All of them lie in (2, 2) to (6, 6) and are brought to (0, 0) to (2, 2).
  std::vector<krt_TmplPtr<kbs_Object>> sources, references;
  const auto add = [](auto& list, kts_FloatRect box) {
    const auto graph = krt_new<kgp_SpatialGraph>();
    addNodes(*graph,
             {{box.vecMin.x, box.vecMin.y, 0}, {box.vecMax.x, box.vecMax.y, 0}, {50, 9, 0}});
    // The far node would stretch the box to x = 50. The converter's groupBf of 0x80000000 shuts it
    // out, while the first two nodes keep their default bits, which do match.
    graph->node(2).groupBitField = 1;  // not in the group that counts
    list.push_back(graph);
    const auto cluster = krt_new<kge_Cluster2D>();
    cluster->append(box.vecMin);
    cluster->append(box.vecMax);
    list.push_back(cluster);
  };
  add(sources, {2, 2, 6, 6});
  const auto info = krt_new<kim_ImageInfo>();
  info->boundingBox.set(2, 2, 6, 6);
  sources.push_back(info);
  add(references, {0, 0, 2, 2});
  references.push_back(krt_new<kts_FloatRect>(0.f, 0.f, 2.f, 2.f));
  // Three kinds of source meet three kinds of reference. A side of 4 becomes 2, so the scale is
  // 0.5, and the corner at 2 must go to 0, so the offset is -0.5 * 2 = -1.
  for (const auto& source : sources)
    for (const auto& reference : references) {
      SCOPED_TRACE(std::string(source->classId().name) + " onto " + reference->classId().name);
      kpi_CommonDCR record;
      // The place where a source is looked for by default may hold any class with an extent, not
      // just a graph. The integer further down has none and is fatal.
      record.itemRef(kpi_MAIN_SPATIAL_GRAPH).object = source;
      kpi_AltCnv converter;
      converter.dstRefObjRef.link.object = reference;
      converter.groupBf = 0x80000000u;
      runOn(converter, record);
      const auto& map = record.item<kts_Float3DAlt>(kpi_TEMP_ALT);
      EXPECT_NEAR(map.mat.m00, 0.5, 1e-5);
      EXPECT_NEAR(map.vec.y, -1, 1e-5);
    }
  kpi_CommonDCR record;
  record.make<kbs_IntObj>(kpi_MAIN_SPATIAL_GRAPH);
  kpi_AltCnv converter;
  converter.dstRefObjRef.link.object = references[0];
  EXPECT_FATAL(runOn(converter, record));
}

TEST(AffineConverter, AppliesItsFixedMapsBeforeAndAfter) {
  kpi_AltCnv converter;
  const auto shift = krt_new<kts_Float2DAlt>();
  shift->initIdentity().vec.x = 1;
  const auto scale = krt_new<kts_Float3DAlt>();
  scale->initScale(2, {});
  converter.preAltRef.object = shift;
  converter.postAltRef.object = scale;
  kpi_CommonDCR record;
  // With no reference there is no fit, and just the fixed maps apply: (1 + 1) * 2 = 4. Either one
  // may be a 2D or a 3D map.
  runOn(converter, record);
  EXPECT_EQ(record.item<kts_Float3DAlt>(kpi_TEMP_ALT).map({1, 1, 1}).x, 4);

  // Around a fit that halves, the order shows.
  record.make<kim_ImageInfo>(kpi_MAIN_SPATIAL_GRAPH).boundingBox.set(0, 0, 4, 4);
  converter.dstRefObjRef.link.object = krt_new<kts_FloatRect>(0.f, 0.f, 2.f, 2.f);
  // Now 1 is shifted to 2, halved to 1 and doubled to 2. If the fit came before the shift, the
  // result would be (0.5 + 1) * 2 = 3.
  runOn(converter, record);
  EXPECT_NEAR(record.item<kts_Float3DAlt>(kpi_TEMP_ALT).map({1, 1, 1}).x, 2, 1e-5);
}

TEST(AffineConverter, KeepsItsTextForm) {
  kpi_AltCnv converter;
  converter.processApprovedOnly = false;
  // The reference is written as the name of its file, not as the object, and the moved items as
  // pairs, so that in text a source cannot lack its destination.
  expectForm("kpi_AltCnv \n" + moduleText +
                 "kpi_AltCnv version = 1.00 \n"
                 "src ref obj id =     kpi_MAIN_IMAGE_INFO\n"
                 "dst ref obj ref =    kbs_ObjectFRef to \"frame.txt\"\n"
                 "group bf =           0XFF\n"
                 "alt type =           kts_TRANS\n"
                 "pre alt ref =        kbs_ObjectRef to NULL \n"
                 "post alt ref =       kbs_ObjectRef to NULL \n"
                 "eff alt id =         kpi_UNUSED\n"
                 "transform following objects:\n"
                 "kpi_MAIN_BYTE_IMAGE to kpi_TEMP_IMAGE\n"
                 "kpi_MAIN_IMAGE_INFO to kpi_TEMP_IMAGE_INFO\n"
                 "end_of_list\n"
                 "width =           3\n"
                 "height =          5\n"
                 "#### END OF kpi_AltCnv ####\n",
             converter);

  // Binary files keep the two lists apart, so one may be shorter.
  std::string binary = written(converter, ksm_BINARY);
  const std::string destinations = written(converter.dstObjIds, ksm_BINARY);
  // Two sources now face a single destination, which has to be refused while reading, before any
  // record is converted.
  binary.replace(binary.find(destinations), destinations.size(),
                 written(kbs_IntArr(1), ksm_BINARY));
  EXPECT_FATAL(readFrom(binary, converter, ksm_BINARY));
}

}  // namespace

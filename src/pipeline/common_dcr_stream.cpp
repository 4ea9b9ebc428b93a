#include <algorithm>
#include <iterator>

#include "graph/spatial_graph.h"
#include "image/image_info.h"
#include "kernel/runtime/in_stream.h"
#include "pipeline/common_dcr.h"
#include "pipeline/record_image.h"

namespace {

constexpr int32_t lastWritten = 0x200;  // in the low 12 bits of an id

// Item ids of records in the earliest binary form.
struct IdRange {
  int32_t first;
  int32_t last;
  int32_t newFirst;
};
constexpr IdRange legacyIds[] = {
    {0x0000, 0x0000, kpi_UNUSED},           {0x0100, 0x0100, kpi_MAIN_BYTE_IMAGE},
    {0x0101, 0x0101, kpi_MAIN_BYTE_IMAGE},  {0x0105, 0x0105, kpi_MAIN_ROI_MAP},
    {0x0106, 0x0106, kpi_AUDIO_BUFFER},     {0x0400, 0x0400, kpi_MAIN_SPATIAL_GRAPH},
    {0x0402, 0x0402, kpi_MAIN_PLAIN_GRAPH}, {0x0b00, 0x0b00, kpi_MAIN_IMAGE_INFO},
    {0x1a02, 0x1a02, kpi_MAIN_POI_CLUSTER}, {0x1a0a, 0x1a0e, kpi_USER_DATA},  // to kpi_MAIN_CUE
    {0x1a12, 0x1a28, kpi_TEMP_IMAGE},                                         // to kpi_TEMP_ALT
};

int32_t currentId(int32_t legacyId) {
  const auto* range =
      std::find_if(std::begin(legacyIds), std::end(legacyIds),
                   [=](const IdRange& r) { return r.first <= legacyId && legacyId <= r.last; });
  krt_require(range != std::end(legacyIds));
  return range->newFirst + (legacyId - range->first);
}

}  // namespace

void kpi_mapLegacyObjectId(kbs_ObjectSet& items) {
  kbs_ObjectSet mapped;
  for (int32_t i = 0; i < items.size(); ++i) {
    const int32_t id = items.idAt(i);
    mapped.insert(currentId(id)).object = items.ref(id).object;
  }
  items = mapped;
}

ksm_OutStream& kpi_CommonDCR::write(ksm_OutStream& out) const {
  kpi_CommonDCR written;
  written.status_ = status_;
  written.status_.setBits(kpi_CURRENT_FORMAT, true);  // a module may have cleared it
  written.kbs_DataCarrier::write(out);
  for (int32_t i = 0; i < items_->size(); ++i) {
    const int32_t id = items_->idAt(i);
    if ((id & 0xfff) <= lastWritten) written.items_->insert(id).object = items_->ref(id).object;
  }
  kpi_dropStrayColours(*written.items_);
  return written.items_->write(out);
}

ksm_InStream& kpi_CommonDCR::read(ksm_InStream& in) {
  // Records that share the items get all new ones or, when the stream is damaged, none.
  kpi_CommonDCR fresh;
  fresh.kbs_DataCarrier::read(in);
  fresh.items_->read(in);
  if (!(fresh.status_.word & kpi_CURRENT_FORMAT)) {
    if (!in.isText()) kpi_mapLegacyObjectId(*fresh.items_);
    fresh.addLegacyItems();
    fresh.status_.setBits(kpi_CURRENT_FORMAT, true);
  }
  status_ = fresh.status_;
  *items_ = *fresh.items_;
  return in;
}

// Earlier records had some facts in one place only.
void kpi_CommonDCR::addLegacyItems() {
  if (findObject(kpi_MAIN_IMAGE_INFO)) {
    setImageId(imageId());
    setImageTag(imageTag());
  }
  if (const auto* graph = find<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH)) {
    // The application sees the landmarks alone, not the objects that nodes may hold.
    auto& seen = kbs_as<kgp_SpatialGraph>(*getOrCreate(kpi_FACADE_GRAPH, graph->classId()));
    seen.kgp_SpatialGraph::operator=(*graph);
    make<kts_FloatRect>(kpi_FACADE_BOUNDING_BOX) = graph->boundingBox(kgp_ALL_NODES);
  }
}

// The landmark model of kpi_RFLandmarker: for each landmark a feature and where to search with it.
#pragma once

#include "graph/spatial_graph.h"
#include "kernel/basic/object_list.h"
#include "rectfeature/feature/feature.h"

class krf_LocalFeatureSet : public kbs_ObjectImpl<krf_LocalFeatureSet, kbs_Object> {
 public:
  struct Entry {
    const krf_Feature& feature;
    kts_Float2DVec position;  // in the frame of the reference graph
    float scale;              // of the feature in that frame
    kts_Float2DVec range;     // to either side, in pixels of the patch
    kts_Float2DVec step;      // likewise
  };

  kbs_ObjectRef refGraphRef;
  // A kbs_ObjectSet for each landmark: under id 0 its feature; under 1 three vectors, which are
  // position with scale, range and step; under 2 a free text.
  kbs_ObjectList localList;

  // Fatal when the model holds something else.
  const kgp_SpatialGraph& refGraph() const { return refGraphRef.as<kgp_SpatialGraph>(); }
  Entry entry(int32_t index) const;

  void clear() override;
  void fields(kbs_FieldIo& io);

 private:
  void readParallelArrays(kbs_FieldIo& io, bool withTags);
};

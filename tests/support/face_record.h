// Real faces for tests that work inside the library.
#pragma once

#include "graph/master_graph.h"
#include "image/byte_image.h"
#include "pipeline/module.h"
#include "support/faces.h"
#include "support/make_graph.h"
#include "support/stream_forms.h"

// Eyes, nose and mouth.
inline kgp_SpatialGraph landmarksOf(const KnownFace& face) {
  return makeGraph({{0, face.leftEye.x, face.leftEye.y},
                    {1, face.rightEye.x, face.rightEye.y},
                    {9, face.nose.x, face.nose.y},
                    {45, face.mouth.x, face.mouth.y}});
}

inline kim_ByteImage greyPhotograph(const std::string& name) {
  qmx_DCR record;
  record.readGrayByteImage(photographPath(name).c_str());
  return record.dcr().item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
}

inline kpi_CommonDCR recordOf(const kim_Image& image, const kgp_SpatialGraph& graph) {
  kpi_CommonDCR record;
  record.setImageCopy(image);
  record.setImageId(1);
  record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH) = graph;
  return record;
}

// The module as an application gets it: read from the text of a model.
inline qmx_GeneralModule asModel(const kpi_Module& module) {
  qmx_GeneralModule model;
  readModelText(model, written(module));
  return model;
}

// The built-in face, whose eyes are 2 apart, after a linear map and a shift.
inline kgp_SpatialGraph masterFace(const kts_Float3DMat& matrix = kts_Float3DMat::diagonal(1),
                                   const kts_Float3DVec& shift = {}) {
  kgp_SpatialGraph graph;
  readFrom(kgp_masterGraphText, graph);
  graph.transform({shift, matrix}, graph, kgp_ALL_NODES);
  return graph;
}

/*
 * Passes the record's picture and landmarks to a binary classifier and writes its confidence as
 * two classes that add up to 1. A face whose landmarks the classifier can't use loses its
 * approval, and no class info is written for it.
 */
#include "facerec/gender/qcl_classifier.h"

#include "classifier/classifier.h"
#include "facerec/gender/class_info.h"
#include "graph/spatial_graph.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/no_face.h"
#include "pipeline/record_image.h"

KBS_CLASS(qgc_QclClassifier, kpi_Module);

void qgc_QclClassifier::inProcess() {
  if (kpi_hasNoFace(record_)) return;
  const auto& judge = binClassifier.as<qcl_BinClassifier>();
  const auto& landmarks = record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  if (!judge.canClassify(landmarks)) return record_.setApproved(false);
  const float confidence =
      judge.classify(*kpi_recordImage(record_.items(), passColorImage), landmarks);
  // A confidence of 0.8 gives class 1 0.2 when the class type is 2, and 0.8 otherwise.
  const float class1 = classType == 2 ? 1 - confidence : confidence;
  qgc_writeClassInfo(record_, class1, 1 - class1);
}

void qgc_QclClassifier::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("bin classifier =   ", binClassifier);
  io("class type =       ", classType);
  io("pass color image = ", passColorImage);
}

#include "classifier/switches.h"

#include "classifier/classifier.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qcl_Switch, kbs_Object);
KBS_CLASS(qcl_BinSwitch, qcl_Switch);

bool qcl_Switch::operator==(const kbs_Object& other) const { return other.isKindOf(descriptor()); }

int32_t qcl_Switch::decide(const kgp_SpatialGraph&) const { krt_fatal(); }

int32_t qcl_Switch::decide(const kim_Image&, const kgp_SpatialGraph& graph) const {
  return decide(graph);
}

int32_t qcl_BinSwitch::decide(const kgp_SpatialGraph& graph) const {
  return processor.as<qcl_Switch>().decide(graph) == krt_roundToInt32(decision);
}

int32_t qcl_BinSwitch::decide(const kim_Image& image, const kgp_SpatialGraph& graph) const {
  if (const auto* inner = kbs_maybe<qcl_Switch>(processor.object.get()))
    return inner->decide(image, graph) == krt_roundToInt32(decision);
  return processor.as<qcl_BinClassifier>().classify(image, graph) >= decision;
}

void qcl_BinSwitch::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("processor = ", processor);
  io("decision =  ", decision);
}

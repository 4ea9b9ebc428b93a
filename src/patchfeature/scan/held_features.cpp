/*
 * Lets callers treat a reference to one feature and a reference to a collection alike, by asking
 * for a collection first and falling back to the single object. Reading a field from text also
 * replaces detectors by the features they hold.
 */
#include "patchfeature/scan/held_features.h"

#include "kernel/basic/field_io.h"

const qpf_Feature& qpf_firstFeature(const kbs_ObjectRef& held) {
  const kbs_ObjectCollection* features = qpf_heldCollection(held);
  if (!features) return held.as<qpf_Feature>();
  krt_require(features->size() > 0);
  return features->elementAs<qpf_Feature>(features->idAt(0));
}

void qpf_listFeatures(const kbs_ObjectRef& held, kbs_ObjectArr& list) {
  list.clear();
  if (const kbs_ObjectCollection* features = qpf_heldCollection(held))
    list.assign(*features, kbs_SHARE);
  else if (held)
    list.appendEmpty().object = held.object;
}

static bool unwrapDetector(kbs_ObjectRef& held, qpf_FeatureOfDetector featureOf) {
  const kbs_ObjectRef* feature = featureOf(held.object.get());
  if (!feature) return false;
  held.object = feature->object;  // needs no copy, since the detector goes
  return true;
}

void qpf_featureField(kbs_FieldIo& io, const char* label, kbs_ObjectRef& held,
                      qpf_FeatureOfDetector featureOf) {
  io(label, held);
  // The last operand does work: it replaces a single detector by its feature, and the field is
  // then finished.
  if (!io.reading() || !io.isText() || !held || unwrapDetector(held, featureOf)) return;
  if (!qpf_heldCollection(held))
    return krt_require(held.object->isKindOf(qpf_Feature::descriptor()));

  // The elements are unwrapped in a new array, so the references in the collection that was read
  // stay as they were.
  const auto array = krt_new<kbs_ObjectArr>();
  qpf_listFeatures(held, *array);
  for (kbs_ObjectRef& element : *array) unwrapDetector(element, featureOf);
  held.object = array;
}

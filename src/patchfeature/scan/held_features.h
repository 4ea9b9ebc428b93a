// The references of the integral-image detectors and their features hold one feature or a
// collection of them. What all of these classes do with such a reference stands here.
#pragma once

#include "kernel/basic/object_arr.h"
#include "patchfeature/feature/feature.h"

class kbs_FieldIo;

inline const kbs_ObjectCollection* qpf_heldCollection(const kbs_ObjectRef& held) {
  return kbs_maybe<kbs_ObjectCollection>(held.object.get());
}

// The feature, or the first of a collection. Fatal when there is none.
const qpf_Feature& qpf_firstFeature(const kbs_ObjectRef& held);

// The list shares the elements of a collection, or else the one object, if any.
void qpf_listFeatures(const kbs_ObjectRef& held, kbs_ObjectArr& list);

// The reference to a detector's feature; null for an object that is no such detector.
using qpf_FeatureOfDetector = const kbs_ObjectRef* (*)(const kbs_Object* object);
// A field whose text may give whole detectors in place of their features, as training leaves them.
// A collection read from text becomes an array.
void qpf_featureField(kbs_FieldIo& io, const char* label, kbs_ObjectRef& held,
                      qpf_FeatureOfDetector featureOf);

#include "classifier/classifier.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qcl_BinClassifier, kbs_Object);
KBS_ABSTRACT_CLASS(qcl_MultiClassifier, kbs_Object);

bool qcl_BinClassifier::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

bool qcl_MultiClassifier::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

/*
 * Gives the five values of the scheme their order and labels in streams and compares two schemes
 * by all of them.
 */
#include "neuralnet/activity_scheme.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(knn_ActivityScheme, kbs_Object);

void knn_ActivityScheme::fields(kbs_FieldIo& io) {
  io.version(100);
  io("pos distance =    ", posDistance);
  io("neg distance =    ", negDistance);
  io("pattern type =    ", patternType);
  io("positions =        ", positions);
  io("border distance = ", borderDistance);
}

bool knn_ActivityScheme::operator==(const kbs_Object& other) const {
  // An object of another class gives null here and so is unequal, not an error.
  const auto* scheme = kbs_maybe<knn_ActivityScheme>(&other);
  return scheme && posDistance == scheme->posDistance && negDistance == scheme->negDistance &&
         patternType == scheme->patternType && positions == scheme->positions &&
         borderDistance == scheme->borderDistance;
}

/*
 * Equality asks only whether the other object has this interface too; node activities are fatal
 * unless overridden.
 */
#include "bitfeature/landmark/local_detector.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qbf_LocalDetector, kbs_Object);

bool qbf_LocalDetector::operator==(const kbs_Object& other) const {
  return kbs_maybe<qbf_LocalDetector>(&other) != nullptr;
}

kbs_FloatArr qbf_LocalDetector::nodeActivities() const { krt_fatal(); }

/*
 * Gives the detector interface its defaults: equality looks only at the type and not at any
 * settings, assign forwards to `copy`, and detect and verify are fatal unless a subclass overrides
 * them.
 */
#include "bitfeature/scan/detector.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qbf_Detector, qde_Detector);

bool qbf_Detector::operator==(const kbs_Object& other) const {
  return kbs_maybe<qbf_Detector>(&other) != nullptr;
}

qbf_Detector& qbf_Detector::assign(const qbf_Detector& other) {
  copy(other);
  return *this;
}

int32_t qbf_Detector::detect(const kim_ByteImage&, kts_Float3DVecArr&, kbs_FloatArr&) {
  krt_fatal();
}

int32_t qbf_Detector::verify(const kim_ByteImage&, const kts_Float3DVecArr&, kts_Float3DVecArr&,
                             kbs_FloatArr&) {
  krt_fatal();
}

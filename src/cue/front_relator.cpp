/*
 * Passes comparisons on to a relator held by reference, through a cached pointer to it. The
 * pointer is derived from relatorRef_, so whatever changes that reference has to renew the pointer
 * as well; assignment and reading both do. The clusterer and cluster relator are not cached but
 * looked up at each request.
 */
#include "cue/front_relator.h"

#include "cue/cluster/clustering.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfr_FrontRelator, kvc_Relator);

qfr_FrontRelator& qfr_FrontRelator::operator=(const qfr_FrontRelator& other) {
  if (this == &other) return *this;
  // The pointer is dropped before the reference changes, so that it cannot outlast the object it
  // points to.
  inner_ = nullptr;
  relatorRef_ = other.relatorRef_;
  clustererRef_ = other.clustererRef_;
  clusterRelatorRef_ = other.clusterRelatorRef_;
  // Looked up from this object's own reference rather than copied from the other's pointer. An
  // object that is no relator gives null, which turns fatal only at the first forwarded call.
  inner_ = kbs_maybe<kvc_Relator>(relatorRef_.object.get());
  return *this;
}

kvc_Clusterer* qfr_FrontRelator::clusterer() const {
  return clustererRef_.asOptional<kvc_Clusterer>();
}

kvc_ClusterRelator* qfr_FrontRelator::clusterRelator() const {
  return clusterRelatorRef_.asOptional<kvc_ClusterRelator>();
}

bool qfr_FrontRelator::usesImageStamp() const { return inner_ && inner_->usesImageStamp(); }

bool qfr_FrontRelator::acceptsFirst(const kbs_ClassId& cueClass) const {
  return inner().acceptsFirst(cueClass);
}

bool qfr_FrontRelator::acceptsSecond(const kbs_ClassId& cueClass) const {
  return inner().acceptsSecond(cueClass);
}

float qfr_FrontRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  return inner().relate(a, b);
}

float qfr_FrontRelator::dispRelate(const kvc_Cue& a, const kvc_Cue& b, kts_Float2DVec& disp) const {
  return inner().dispRelate(a, b, disp);
}

float qfr_FrontRelator::relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                                  int32_t bWords) const {
  return inner().relateMem(a, aWords, b, bWords);
}

void qfr_FrontRelator::relateGallery(const uint32_t* probe, const kvc_Gallery& gallery,
                                     float* scores) const {
  inner().relateGallery(probe, gallery, scores);
}

void qfr_FrontRelator::similarityVector(const kvc_Cue& a, const kvc_Cue& b,
                                        kbs_FloatArr& out) const {
  inner().similarityVector(a, b, out);
}

uint32_t qfr_FrontRelator::imageStamp(const kvc_Cue& cue) const { return inner().imageStamp(cue); }

uint32_t qfr_FrontRelator::imageStampMem(const uint32_t* tmpl, int32_t words) const {
  return inner().imageStampMem(tmpl, words);
}

void qfr_FrontRelator::fields(kbs_FieldIo& io) {
  // If reading breaks off, no pointer to the former relator is left behind. Writing leaves the
  // pointer alone.
  if (io.reading()) inner_ = nullptr;
  io.bareVersion(100);
  io("relator ref =         ", relatorRef_);
  io("clusterer ref =       ", clustererRef_);
  io("cluster relator ref = ", clusterRelatorRef_);
  if (io.reading()) inner_ = kbs_maybe<kvc_Relator>(relatorRef_.object.get());
}

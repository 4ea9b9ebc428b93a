#include "cue/cue_collection.h"

#include <algorithm>

#include "cue/trafo.h"
#include "kernel/basic/float_arr.h"
#include "kernel/runtime/object_class.h"
#include "tensor/float2d_vec_arr.h"

KBS_ABSTRACT_CLASS(kvc_CueCollection, kvc_Cue);
KBS_CLASS(kvc_CueCollectionRelator, kvc_Relator);

namespace {

// What the elements of a collection are compared with: those of another one, or a single cue.
class Partners {
 public:
  Partners(const kvc_CueCollection& cues, const kvc_Cue& other)
      : single_(other), collection_(kbs_maybe<kvc_CueCollection>(&other)), count_(cues.size()) {
    if (collection_) count_ = std::min(count_, collection_->size());
  }
  int32_t count() const { return count_; }
  const kvc_Cue& operator[](int32_t i) const {
    return collection_ ? collection_->element(i) : single_;
  }

 private:
  const kvc_Cue& single_;
  const kvc_CueCollection* collection_;
  int32_t count_;
};

}  // namespace

float kvc_CueCollection::similarity(const kvc_Cue& other) const {
  const Partners partners(*this, other);
  const int32_t count = partners.count();
  if (count <= 0) return 0;
  float sum = 0;
  for (int32_t i = 0; i < count; ++i) sum += element(i).similarity(partners[i]);
  return sum / float(count);
}

float kvc_CueCollection::dispSimilarity(const kvc_Cue& other, kts_Float2DVec& disp) const {
  const Partners partners(*this, other);
  const int32_t count = partners.count();
  disp = {0, 0};
  if (count <= 0) return 0;
  float sum = 0;
  for (int32_t i = 0; i < count; ++i) {
    kts_Float2DVec elementDisp;
    sum += element(i).dispSimilarity(partners[i], elementDisp);
    disp += elementDisp;
  }
  disp *= float(1.0 / count);
  return sum / float(count);
}

kts_Float2DVecArr& kvc_CueCollection::similarities(const kvc_CueCollection& other,
                                                   kts_Float2DVecArr& disp,
                                                   kbs_FloatArr& sims) const {
  const int32_t count = size();
  krt_require(other.size() >= count);
  disp.setSize(count);
  sims.setSize(count);
  for (int32_t i = 0; i < count; ++i)
    sims[i] = element(i).dispSimilarity(other.element(i), disp[i]);
  return disp;
}

krt_TmplPtr<kvc_Trafo> kvc_CueCollection::newTrafo(kvc_TrafoKind kind) const {
  if (size() > 0) return element(0).newTrafo(kind);
  return {};
}

kbs_FloatArr& kvc_CueCollectionRelator::relate(const kvc_Cue& probe, const kvc_CueCollection& cues,
                                               kbs_FloatArr& out) const {
  const int32_t count = cues.size();
  out.setSize(count);
  for (int32_t i = 0; i < count; ++i) out[i] = probe.similarity(cues.element(i));
  return out;
}

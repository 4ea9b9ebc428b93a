#include "cue/composite/siv_cue.h"

#include "cue/logistic.h"
#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"
#include "tensor/compact_vec.h"
#include "tensor/float_vec.h"

KBS_CLASS(qfr_SivCue, kvc_Cue);

float qfr_SivCue::similarity(const kvc_Cue& other) const {
  kbs_FloatArr similarities;
  vectorSimilarities(other, similarities);
  const int32_t count = similarities.size();
  if (count == 0) return 0;
  krt_require(count <= wgtArr.size());
  const float sum = kbs_dotProductFloat(similarities.data(), wgtArr.data(), count);
  return kvc_logistic((sum - fermiCenter) * fermiFactor);
}

void qfr_SivCue::vectorSimilarities(const kvc_Cue& otherCue, kbs_FloatArr& out) const {
  const auto& other = kbs_as<qfr_SivCue>(otherCue);
  krt_require(other.id == id);
  const int32_t count = std::min(vecArr.size(), other.vecArr.size());
  out.setSize(count);
  if (count == 0) return;

  const kbs_Object& first = vecArr.elementAs<kbs_Object>(0);
  if (first.isKindOf(kvc_Cue::descriptor())) {
    for (int32_t i = 0; i < count; ++i)
      out[i] = vecArr[i].as<kvc_Cue>().similarity(other.vecArr[i].as<kvc_Cue>());
  } else if (first.isKindOf(kts_FloatVec::descriptor())) {
    kbs_dotProducts(count, out.data(), [&](int32_t i) {
      const auto& own = vecArr[i].as<kts_FloatVec>();
      const auto& counterpart = other.vecArr[i].as<kts_FloatVec>();
      krt_require(own.size() <= counterpart.size());
      return kbs_FloatPair{own.data(), counterpart.data(), own.size()};
    });
  } else if (first.isKindOf(kts_CompactVec::descriptor())) {
    for (int32_t i = 0; i < count; ++i)
      out[i] = vecArr[i].as<kts_CompactVec>().dot(other.vecArr[i].as<kts_CompactVec>());
  } else {
    out.fill(0);
  }
}

void qfr_SivCue::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("id =      ", id);
  io("vec arr = ", vecArr);
  io("thr arr = ", thrArr);
  io("wgt arr = ", wgtArr);
  io("fermi center = ", fermiCenter);
  io("fermi factor = ", fermiFactor);
  io("status arr = ", statusArr);
}

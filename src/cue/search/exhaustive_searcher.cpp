// Hits are gathered in a buffer with room for more than the wanted ones. When it is full, it is cut
// down to the best; the last of them is the score that later hits have to beat. So a hit costs the
// same whether ten or all of the gallery are wanted.
#include "cue/search/exhaustive_searcher.h"

#include <algorithm>
#include <cfloat>

#include "kernel/basic/float_arr.h"
#include "kernel/basic/heap_sort.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_arr.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qcs_Exhaustive, kvc_Searcher);

int32_t qcs_Exhaustive::assign(const kbs_ObjectArr& gallery, const kvc_Relator& relator) {
  relator_.setClone(relator);
  gallery_.assign(gallery);
  return gallery_.size();
}

int32_t qcs_Exhaustive::search(const kvc_Cue& probe, int32_t n, kbs_IntArr& indices,
                               kbs_FloatArr& scores) {
  const auto& relator = relator_.as<kvc_Relator>();
  const int32_t wanted = std::clamp(n, 0, gallery_.size());
  indices.setSize(wanted);
  indices.fill(0);
  scores.setSize(wanted);
  scores.fill(-FLT_MAX);
  if (wanted == 0) return 0;

  const auto before = [](const Hit& a, const Hit& b) {
    return a.score > b.score || (a.score == b.score && a.index < b.index);
  };
  const int32_t room = int32_t(std::min<int64_t>(gallery_.size(), 2 * int64_t(wanted) + 256));
  hits_.setSize(room);
  Hit* const hits = hits_.data();
  int32_t count = 0;
  float toBeat = -FLT_MAX;
  const bool external = gallery_.external() && probe.isKindOf(kvc_ExtCue::descriptor());
  const kvc_CueScorer scorer(relator, external);
  constexpr int32_t batchSize = 1024;
  float batch[batchSize];
  for (int32_t i = 0; i < gallery_.size(); ++i) {
    if (i % batchSize == 0)
      scorer.scoreBatch(probe, gallery_, i, std::min(batchSize, gallery_.size() - i), batch);
    const float score = batch[i % batchSize];
    if (!(score > toBeat)) continue;
    if (count == room) {
      std::nth_element(hits, hits + wanted - 1, hits + count, before);
      count = wanted;
      toBeat = hits[wanted - 1].score;
      if (!(score > toBeat)) continue;
    }
    hits[count++] = {score, i};
  }

  kbs_heapSort(hits, count, [&](const Hit& a, const Hit& b) { return before(b, a); });
  for (int32_t i = 0; i < std::min(count, wanted); ++i) {
    indices[i] = hits[i].index;
    scores[i] = hits[i].score;
  }
  return wanted;
}

void qcs_Exhaustive::fields(kbs_FieldIo& io) { io.bareVersion(100); }

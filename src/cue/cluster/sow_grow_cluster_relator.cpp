// Lists of templates lose an element by moving the last one into its place. Their order decides
// between equal scores and in which order weights are added up, so changing it would change the
// results.
#include "cue/cluster/sow_grow_cluster_relator.h"

#include <algorithm>

#include "cue/cluster/clustering.h"
#include "cue/cue_scorer.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_arr.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfr_SowGrowClusterRelator, kvc_Relator);

namespace {

void removeAt(kbs_IntArr& list, int32_t place) {
  list[place] = list[list.size() - 1];
  list.resize(list.size() - 1);
}

// The scores of all pairs; 1 for each template with itself.
class ScoreTable {
 public:
  ScoreTable(const kvc_CueList& cues, const kvc_Relator& relator, const kbs_IntArr& positions)
      : size_(positions.size()) {
    krt_require(int64_t(size_) * size_ <= INT32_MAX);
    scores_.setSize(size_ * size_);
    const kvc_CueScorer score(relator, cues.external());
    for (int32_t i = 0; i < size_; ++i) {
      at(i, i) = 1;
      for (int32_t j = i + 1; j < size_; ++j)
        at(i, j) = at(j, i) = score(cues[positions[i]], cues[positions[j]]);
    }
  }
  float operator()(int32_t i, int32_t j) const { return scores_[int64_t(i) * size_ + j]; }

 private:
  float& at(int32_t i, int32_t j) { return scores_[int64_t(i) * size_ + j]; }

  int32_t size_;
  krt_TmplArr<float> scores_;
};

// Templates that wait for a cluster. For each the most alike member is kept, the earliest of equal
// ones, so that a new member has to be compared only once with each.
class Candidates {
 public:
  Candidates(const ScoreTable& scores, const kbs_IntArr& candidates, int32_t size)
      : list(candidates), scores_(scores), best_(size), member_(size) {
    for (Best& best : best_) best = {-1, 0};
  }

  kbs_IntArr list;

  void meet(int32_t member, int32_t memberPlace) {
    member_[memberPlace] = member;
    for (const int32_t candidate : list) {
      const float score = scores_(member, candidate);
      if (score > best_[candidate].score) best_[candidate] = {score, memberPlace};
    }
  }

  // The place of the candidate with the highest score; -1 when no score is above -1.
  int32_t next(bool earlierMemberFirst) const {
    int32_t found = -1;
    Best most = {-1, 0};
    for (int32_t place = 0; place < list.size(); ++place) {
      const Best& best = best_[list[place]];
      if (best.score > most.score || (earlierMemberFirst && found != -1 &&
                                      best.score == most.score && best.member < most.member)) {
        most = best;
        found = place;
      }
    }
    return found;
  }
  float score(int32_t place) const { return best_[list[place]].score; }
  int32_t memberPlace(int32_t place) const { return best_[list[place]].member; }
  int32_t member(int32_t place) const { return member_[memberPlace(place)]; }

 private:
  struct Best {
    float score;
    int32_t member;
  };

  const ScoreTable& scores_;
  krt_TmplArr<Best> best_;       // by template
  krt_TmplArr<int32_t> member_;  // by place among the members
};

class Creation {
 public:
  Creation(const ScoreTable& scores, int32_t size) : scores_(scores), size_(size) {}

  kbs_IntArr members;
  kbs_IntArr labels;  // of the members

  void sow(float sowThr, float maxSow);
  void grow(float growThr);
  void removeSingles();
  void split(int32_t maxSize);
  void closeGaps();

 private:
  const ScoreTable& scores_;
  const int32_t size_;
  kbs_IntArr free_;
};

void Creation::sow(float sowThr, float maxSow) {
  const auto contribution = [&](int32_t p, int32_t q) {
    const float score = scores_(p, q), above = score - sowThr;
    if (above < 0) return 0.0f;
    return score > maxSow ? above * std::max(1 - score, 0.01f) : above;
  };
  kbs_IntArr candidates(size_);
  candidates.setIndexSequence(kbs_ASCENDING);
  free_ = candidates;
  // A weight is a float sum in the order of the list. It is recomputed only when a template that
  // contributes to it is removed or moved.
  krt_TmplArr<float> weights(size_);
  krt_TmplArr<bool> stale(size_);
  stale.fill(true);
  const auto leaveSums = [&](int32_t other) {
    for (const int32_t p : candidates)
      if (contribution(p, other) != 0) stale[p] = true;
  };

  while (candidates.size() > 0) {
    int32_t seed = -1;
    float most = 0;
    for (const int32_t p : candidates) {
      if (stale[p]) {
        float weight = 0;
        for (const int32_t q : candidates)
          if (q != p) weight += contribution(p, q);
        weights[p] = weight;
        stale[p] = false;
      }
      if (weights[p] > most) {
        most = weights[p];
        seed = p;
      }
    }
    if (seed == -1) return;
    labels.append(members.size());
    members.append(seed);
    removeAt(free_, free_.indexOf(seed));
    for (int32_t place = candidates.size() - 1; place >= 0; --place) {
      if (!(scores_(candidates[place], seed) > sowThr)) continue;
      const int32_t removed = candidates[place], moved = candidates[candidates.size() - 1];
      removeAt(candidates, place);
      leaveSums(removed);
      if (moved != removed) leaveSums(moved);
    }
  }
}

void Creation::grow(float growThr) {
  Candidates candidates(scores_, free_, size_);
  for (int32_t place = 0; place < members.size(); ++place) candidates.meet(members[place], place);
  while (true) {
    const int32_t place = candidates.next(true);
    if (place == -1 || !(candidates.score(place) > growThr)) return;
    const int32_t grown = candidates.list[place];
    labels.append(labels[candidates.memberPlace(place)]);
    members.append(grown);
    removeAt(candidates.list, place);
    candidates.meet(grown, members.size() - 1);
  }
}

void Creation::removeSingles() {
  krt_TmplArr<int32_t> sizes(size_);
  for (const int32_t label : labels) ++sizes[label];
  for (int32_t place = members.size() - 1; place >= 0; --place) {
    if (sizes[labels[place]] != 1) continue;
    removeAt(members, place);
    removeAt(labels, place);
  }
}

void Creation::split(int32_t maxSize) {
  if (members.size() == 0) return;
  const int32_t count = labels.max() + 1;
  krt_TmplArr<int32_t> sizes(count), starts(count), seen(count);
  for (const int32_t label : labels) ++sizes[label];
  const auto parts = [&](int32_t c) {
    return sizes[c] > maxSize ? (sizes[c] - 1) / maxSize + 1 : 1;
  };
  for (int32_t c = 1; c < count; ++c) starts[c] = starts[c - 1] + parts(c - 1);
  for (int32_t& label : labels) label = starts[label] + seen[label]++ % parts(label);
}

void Creation::closeGaps() {
  if (members.size() == 0) return;
  krt_TmplArr<int32_t> numbers(labels.max() + 1);
  for (const int32_t label : labels) numbers[label] = 1;
  int32_t next = 0;
  for (int32_t& number : numbers) number = number ? next++ : -1;
  for (int32_t& label : labels) label = numbers[label];
}

}  // namespace

int32_t qfr_SowGrowClusterRelator::createClusters(const kbs_ObjectArr& cueArr,
                                                  const kvc_Relator& relator, kbs_IntArr& labels,
                                                  float threshold, int32_t maxClusterSize) const {
  const kvc_CueList cues(cueArr);
  krt_require(labels.size() >= cues.size());
  kbs_IntArr free;
  for (int32_t i = 0; i < cues.size(); ++i)
    if (labels[i] < 0) free.append(i);
  if (free.size() == 0) return 0;

  const bool given = threshold >= 0;
  const ScoreTable scores(cues, relator, free);
  Creation creation(scores, free.size());
  creation.sow(given ? threshold : minSowSimThr, maxSowSimThr);
  creation.grow(given ? threshold : growSimThr);
  creation.removeSingles();
  if (maxClusterSize > 0) creation.split(maxClusterSize);
  creation.closeGaps();
  if (creation.members.size() == 0) return 0;
  const int32_t created = creation.labels.max() + 1;
  const kbs_IntArr names = kvc_newLabels(labels, cues.size(), created);
  for (int32_t place = 0; place < creation.members.size(); ++place)
    labels[free[creation.members[place]]] = names[creation.labels[place]];
  return created;
}

int32_t qfr_SowGrowClusterRelator::assignClusters(const kbs_ObjectArr& cueArr,
                                                  const kvc_Relator& relator, kbs_IntArr& labels,
                                                  float threshold) const {
  const kvc_CueList cues(cueArr);
  const int32_t size = cues.size();
  krt_require(labels.size() >= size);
  const float thr = threshold >= 0 ? threshold : growSimThr;
  kbs_IntArr all(size);
  all.setIndexSequence(kbs_ASCENDING);
  const ScoreTable scores(cues, relator, all);

  kbs_IntArr members;
  Candidates candidates(scores, all, size);
  for (int32_t place = size - 1; place >= 0; --place) {
    if (labels[candidates.list[place]] < 0) continue;
    members.append(candidates.list[place]);
    removeAt(candidates.list, place);
  }
  for (int32_t place = 0; place < members.size(); ++place) candidates.meet(members[place], place);

  int32_t assigned = 0;
  while (true) {
    const int32_t place = candidates.next(false);
    if (place == -1 || thr > candidates.score(place)) return assigned;
    const int32_t joining = candidates.list[place];
    labels[joining] = labels[candidates.member(place)];
    members.append(joining);
    removeAt(candidates.list, place);
    candidates.meet(joining, members.size() - 1);
    ++assigned;
  }
}

void qfr_SowGrowClusterRelator::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("min sow sim thr = ", minSowSimThr);
  io("max sow sim thr = ", maxSowSimThr);
  io("grow sim thr =    ", growSimThr);
}

#include "cue/cluster/sow_grow.h"

#include <algorithm>
#include <cmath>

#include "cue/cluster/cluster_growth.h"
#include "cue/cluster/clustering.h"
#include "cue/cluster/first_largest.h"
#include "cue/cue_scorer.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_arr.h"
#include "kernel/runtime/convert.h"

namespace {

// Seeds weigh more than this: what subtractions leave of a weight may be a rounding error.
constexpr float leastSeedWeight = 0.0001f;

// What is to be clustered, and how. All runs of a call share it.
struct Task {
  Task(const qfr_SowGrowSettings& settingsA, qfr_ImageStamps stampsA, const kbs_ObjectArr& cueArr,
       const kvc_Relator& relatorA, const kbs_IntArr& labels, float thresholdA)
      : settings(settingsA),
        stamps(stampsA),
        cues(cueArr),
        relator(relatorA),
        threshold(thresholdA >= 0 ? thresholdA : settings.simThr) {  // NaN takes the setting too
    krt_require(labels.size() >= cues.size());
    for (int32_t i = 0; i < cues.size(); ++i) (labels[i] < 0 ? unlabelled : labelled).append(i);
  }

  const qfr_SowGrowSettings& settings;
  const qfr_ImageStamps stamps;
  const kvc_CueList cues;
  const kvc_Relator& relator;
  const float threshold;
  kbs_IntArr unlabelled;
  kbs_IntArr labelled;
};

// One run over a part of the templates, which here are numbered from 0.
class Run {
 public:
  Run(const Task& task, const kbs_IntArr& positions, const kbs_IntArr& startLabels)
      : labels(startLabels),
        settings_(task.settings),
        threshold_(task.threshold),
        size_(positions.size()),
        pictures_(imageStamps(task, positions)),
        graph_(size_, PairScores{*this,
                                 task.cues,
                                 positions,
                                 startLabels.indicesLess(0),
                                 {task.relator, task.cues.external()}}) {}

  kbs_IntArr labels;

  void createClusters(int32_t maxSize) {
    sow();
    if (clusters() == 0) return;
    grow();
    if (settings_.fuseThr < 1) fuse();
    dissolveSmall();
    if (maxSize > 0) split(maxSize);
  }
  void grow() { qfr_growClusters(graph_, pictures_, threshold_, labels); }
  int32_t clusters() const { return size_ == 0 ? 0 : labels.max() + 1; }

 private:
  void sow();
  void fuse();
  void dissolveSmall();
  void split(int32_t maxSize);

  using Neighbour = qfr_SimilarityGraph::Neighbour;

  // Scores a template against all later ones. Two labelled templates are never neighbours. Such
  // pairs aren't even stepped through, since a million known faces have too many of them. But if
  // the application supplies the score function, it is still called for each.
  struct PairScores {
    const Run& run;
    const kvc_CueList& cues;
    const kbs_IntArr& positions;
    const kbs_IntArr unlabelled;
    kvc_CueScorer scorer;

    Neighbour* operator()(int32_t i, Neighbour* out) const {
      const kvc_Cue& cue = cues[positions[i]];
      const bool labelled = run.labels[i] != -1;
      const auto meet = [&](int32_t j) {
        const float score = scorer(cue, cues[positions[j]]);
        const bool possible = !labelled || run.labels[j] == -1;
        if (score > run.threshold_ && possible && run.mayJoin(i, j, score)) *out++ = {j, score};
      };
      if (labelled && scorer.unobserved()) {
        const int32_t* next = std::upper_bound(unlabelled.begin(), unlabelled.end(), i);
        std::for_each(next, unlabelled.end(), meet);
      } else {
        for (int32_t j = i + 1; j < run.size_; ++j) meet(j);
      }
      return out;
    }
  };

  static krt_TmplArr<uint32_t> imageStamps(const Task& task, const kbs_IntArr& positions) {
    krt_TmplArr<uint32_t> stamps(positions.size());
    if (task.stamps == qfr_ImageStamps::SEPARATE)
      for (int32_t i = 0; i < stamps.size(); ++i)
        stamps[i] = task.relator.imageStamp(task.cues[positions[i]]);
    return stamps;
  }

  bool mayJoin(int32_t i, int32_t j, float score) const {
    return score > settings_.maxSimThr || !pictures_.samePicture(i, j);
  }

  // What a pair adds to the weight of its templates. Copies of one picture add little: many copies
  // don't make a good seed. But two must be enough for one, however high the threshold.
  float contribution(float score) const {
    const float above = score - threshold_;
    if (above < 0) return 0;
    if (!(score > settings_.maxSimThr)) return above;
    const float little = float(double(above) * std::max(1.0 - double(score), 0.01));
    return std::max(little, 2 * leastSeedWeight);
  }

  int32_t newHome(int32_t i, krt_TmplArr<int32_t>& barredAt, int32_t now) const;

  const qfr_SowGrowSettings& settings_;
  const float threshold_;
  const int32_t size_;
  const qfr_PictureGroups pictures_;
  const qfr_SimilarityGraph graph_;
};

// Picks seeds by descending weight. The neighbours of a seed cannot become seeds themselves, and no
// longer contribute to the weights of their own neighbours.
void Run::sow() {
  krt_TmplArr<float> weights(size_);
  for (int32_t i = 0; i < size_; ++i) {
    float weight = graph_[i].empty() ? -1.0f : 0.0f;
    for (const Neighbour& neighbour : graph_[i]) weight += contribution(neighbour.score);
    weights[i] = weight;
  }
  for (int32_t seeds = 0;; ++seeds) {
    const int32_t seed = qfr_firstLargest(weights.data(), size_);
    if (seed == size_ || !(weights[seed] > leastSeedWeight)) return;
    labels[seed] = seeds;
    for (const Neighbour& y : graph_[seed]) {
      if (weights[y.position] < 0) continue;
      for (const Neighbour& z : graph_[y.position]) weights[z.position] -= contribution(z.score);
    }
    for (const Neighbour& y : graph_[seed]) weights[y.position] = -1;
    weights[seed] = -1;
  }
}

// Large clusters absorb later ones with which they have many pairs in common. All counts are those
// from before the first fusion, so each cluster moves at most once. What a cluster absorbs after it
// was absorbed itself goes where it went.
void Run::fuse() {
  const int32_t count = clusters();
  kbs_IntArr sizes(count), sorted;
  for (const int32_t label : labels)
    if (label != -1) ++sizes[label];
  const kbs_IntArr order = sorted.sortIndexed(sizes, kbs_DESCENDING);

  krt_TmplArr<int32_t> moved(count), links(count);
  for (int32_t c = 0; c < count; ++c) moved[c] = c;
  for (int32_t a = 0; a < count; ++a) {
    links.fill(0);
    for (int32_t i = 0; i < size_; ++i) {
      if (labels[i] != order[a]) continue;
      for (const Neighbour& neighbour : graph_[i])
        if (labels[neighbour.position] != -1) ++links[labels[neighbour.position]];
    }
    for (int32_t b = a + 1; b < count; ++b) {
      const int32_t other = order[b];
      if (moved[other] == other && float(links[other]) > float(sizes[other]) * settings_.fuseThr)
        moved[other] = moved[order[a]];
    }
  }
  for (int32_t& label : labels)
    if (label != -1) label = moved[label];
}

// Dissolves clusters with fewer than two members, and renumbers the later ones to close the gap.
void Run::dissolveSmall() {
  const int32_t count = clusters();
  krt_TmplArr<int32_t> barredAt(count);
  for (int32_t c = count - 1; c >= 0; --c) {
    if (labels.count(c) > 1) continue;
    const int32_t member = labels.indexOf(c);
    if (member < size_) labels[member] = newHome(member, barredAt, c + 1);
    for (int32_t& label : labels) label -= label > c ? 1 : 0;
  }
}

// The cluster of the best neighbour that may take the template in; -1 when there is none. The
// clusters of its rivals get `now` in `barredAt`.
int32_t Run::newHome(int32_t i, krt_TmplArr<int32_t>& barredAt, int32_t now) const {
  pictures_.forEachRival(i, graph_, [&](int32_t rival) {
    if (labels[rival] != -1) barredAt[labels[rival]] = now;
  });
  int32_t home = -1;
  float best = threshold_;
  for (const Neighbour& neighbour : graph_[i]) {
    const int32_t label = labels[neighbour.position];
    if (label == -1 || !(neighbour.score > best) || barredAt[label] == now) continue;
    home = label;
    best = neighbour.score;
  }
  return home;
}

void Run::split(int32_t maxSize) {
  for (int32_t c = clusters(); c >= 0; --c) {
    const int32_t size = labels.count(c);
    if (size <= maxSize) continue;
    const int32_t parts = (size - 1) / maxSize + 1;
    int32_t k = 0;
    for (int32_t& label : labels) {
      if (label > c)
        label += parts - 1;
      else if (label == c)
        label = c + k++ % parts;
    }
  }
}

// Calls work(first, end) for `count` things in parts of about the same size, the last part first.
template <class Work>
void forEachChunk(int32_t count, int32_t most, const Work& work) {
  if (count == 0) return;
  const int32_t chunks = (count - 1) / most + 1, length = count / chunks;
  for (int32_t chunk = chunks - 1; chunk >= 0; --chunk)
    work(chunk * length, chunk == chunks - 1 ? count : (chunk + 1) * length);
}

}  // namespace

int32_t qfr_createClusters(const qfr_SowGrowSettings& settings, qfr_ImageStamps stamps,
                           const kbs_ObjectArr& cues, const kvc_Relator& relator,
                           kbs_IntArr& labels, float threshold, int32_t maxClusterSize) {
  const Task task(settings, stamps, cues, relator, labels, threshold);
  const int32_t count = task.unlabelled.size();
  if (count == 0) return 0;
  const int32_t cap = settings.createClustersPairsCap;
  krt_require(cap == -1 || cap > 0);
  const int32_t most = cap == -1 ? count : int32_t(std::sqrt(double(cap)));

  int32_t created = 0;
  kbs_IntArr clusters(count);  // of the unlabelled templates
  forEachChunk(count, most, [&](int32_t from, int32_t end) {
    kbs_IntArr positions, none(end - from);
    positions.subArray(task.unlabelled, from, end - from);
    none.fill(-1);
    Run run(task, positions, none);
    run.createClusters(maxClusterSize);
    for (int32_t i = from; i < end; ++i) {
      const int32_t cluster = run.labels[i - from];
      clusters[i] = cluster == -1 ? -1 : created + cluster;
    }
    created += run.clusters();
  });
  const kbs_IntArr names = kvc_newLabels(labels, task.cues.size(), created);
  for (int32_t i = 0; i < count; ++i)
    if (clusters[i] != -1) labels[task.unlabelled[i]] = names[clusters[i]];
  return created;
}

int32_t qfr_assignClusters(const qfr_SowGrowSettings& settings, qfr_ImageStamps stamps,
                           const kbs_ObjectArr& cues, const kvc_Relator& relator,
                           kbs_IntArr& labels, float threshold) {
  const Task task(settings, stamps, cues, relator, labels, threshold);
  const int32_t count = task.unlabelled.size();
  const int32_t cap = settings.assignClustersPairsCap;
  // The chunk size: it solves most * (most + old) = cap.
  const double old = task.labelled.size();
  const int32_t most =
      cap == -1 ? count : krt_toInt32(std::sqrt(old * old * 0.25 + cap) - old * 0.5);
  if (old == 0 || most <= 0) return 0;

  // A run needs labels numbered from 0 without gaps.
  kbs_IntArr names;
  for (const int32_t i : task.labelled) names.append(labels[i]);
  names.sortAscending();
  names.resize(int32_t(std::unique(names.begin(), names.end()) - names.begin()));
  const auto numberOf = [&](int32_t label) {
    if (label < 0) return -1;
    return int32_t(std::lower_bound(names.begin(), names.end(), label) - names.begin());
  };

  int32_t assigned = 0;
  const auto assign = [&](const kbs_IntArr& positions) {
    kbs_IntArr numbers(positions.size());
    for (int32_t i = 0; i < positions.size(); ++i) numbers[i] = numberOf(labels[positions[i]]);
    Run run(task, positions, numbers);
    run.grow();
    for (int32_t i = 0; i < positions.size(); ++i) {
      if (numbers[i] != -1 || run.labels[i] == -1) continue;
      labels[positions[i]] = names[run.labels[i]];
      ++assigned;
    }
  };
  if (most >= count) {
    kbs_IntArr all(task.cues.size());
    all.setIndexSequence(kbs_ASCENDING);
    assign(all);
    return assigned;
  }
  // Each chunk meets only the templates labelled at the start, not those of earlier chunks.
  forEachChunk(count, most, [&](int32_t from, int32_t end) {
    kbs_IntArr positions = task.labelled, chunk;
    positions.append(chunk.subArray(task.unlabelled, from, end - from));
    assign(positions);
  });
  return assigned;
}

// Clustering step by step, without any shortcut: what the library's own has to match.
#pragma once

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <vector>

#include "cue/cluster/sow_grow.h"
#include "cue/score_table.h"
#include "kernel/basic/int_arr.h"

// A run is a list of item numbers that is clustered by itself; inside it, items go by their
// position in the run. connect must come first, since it rebuilds `edges` and `stamp`, which the
// later steps read. `create` then sows, grows, fuses, dissolves and splits, while `assign` only
// grows. Table and settings are held by reference and must outlive the object.
class PlainSowGrow {
 public:
  // A negative threshold means the one from the settings.
  PlainSowGrow(const ScoreTable& tableA, const qfr_SowGrowSettings& settingsA, bool stampsA,
               float thrA)
      : table(tableA),
        settings(settingsA),
        stamps(stampsA),
        thr(thrA < 0 ? settingsA.simThr : thrA) {}

  int create(std::vector<int>& labels, int maxClusterSize) {
    const std::vector<int> free = where(labels, [](int label) { return label < 0; });
    int nextLabel = std::max(0, largest(labels) + 1);
    int result = 0;
    for (const auto& chunk : chunks(free, chunkSize(free))) {
      const std::vector<int> local = clusterOne(chunk, maxClusterSize);
      // Each chunk numbers its clusters from 0 and is shifted behind those found before, so
      // clusters do not reach across chunks. Since chunks come last first, the end of the list
      // gets the lowest new numbers.
      for (size_t i = 0; i < chunk.size(); ++i)
        if (local[i] >= 0) labels[size_t(chunk[i])] = local[i] + nextLabel;
      const int found = std::max(0, largest(local) + 1);
      nextLabel += found;
      result += found;
    }
    return result;
  }

  int assign(std::vector<int>& labels) {
    const std::vector<int> free = where(labels, [](int label) { return label < 0; });
    const std::vector<int> old = where(labels, [](int label) { return label >= 0; });
    const double m = double(old.size());
    const int cap = settings.assignClustersPairsCap;
    // Solves k * (k + m) = cap for the number of free items per run: with m = 6 and cap = 40,
    // sqrt(9 + 40) - 3 = 4, and 4 * 10 = 40. A cap of -1 means no limit.
    const int k = cap == -1 ? int(free.size()) : int(std::sqrt(m * m * 0.25 + cap) - m * 0.5);
    if (old.empty() || k <= 0) return 0;
    std::vector<std::vector<int>> runs;
    if (k >= int(free.size())) {
      // A single run keeps the items in their original order; with several, the labelled ones come
      // first. The order decides ties.
      runs.push_back(where(labels, [](int) { return true; }));
    } else {
      for (const auto& chunk : chunks(free, k)) {
        // `old` was taken before the first run, so an item that joined in one run is no target in
        // the next.
        runs.push_back(old);
        runs.back().insert(runs.back().end(), chunk.begin(), chunk.end());
      }
    }
    for (const auto& run : runs) {
      std::vector<int> local;
      // Any negative label becomes -1, the one value that connect and grow take as unlabelled.
      for (const int i : run) local.push_back(std::max(-1, labels[size_t(i)]));
      connect(run, local);
      grow(local);
      for (size_t i = 0; i < run.size(); ++i)
        if (local[i] >= 0) labels[size_t(run[i])] = local[i];
    }
    return int(free.size()) -
           int(std::count_if(labels.begin(), labels.end(), [](int l) { return l < 0; }));
  }

 private:
  struct Edge {
    int to;
    float score;
  };

  const ScoreTable& table;
  const qfr_SowGrowSettings& settings;
  const bool stamps;
  const float thr;
  std::vector<std::vector<Edge>> edges;
  std::vector<uint32_t> stamp;

  static int largest(const std::vector<int>& labels) {
    return labels.empty() ? -1 : *std::max_element(labels.begin(), labels.end());
  }
  template <class Condition>
  static std::vector<int> where(const std::vector<int>& labels, const Condition& condition) {
    std::vector<int> found;
    for (size_t i = 0; i < labels.size(); ++i)
      if (condition(labels[i])) found.push_back(int(i));
    return found;
  }
  int chunkSize(const std::vector<int>& free) const {
    const int cap = settings.createClustersPairsCap;
    // The max keeps the later division away from zero if nothing is free.
    return cap == -1 ? std::max(1, int(free.size())) : int(std::sqrt(cap));
  }
  static std::vector<std::vector<int>> chunks(const std::vector<int>& free, int most) {
    std::vector<std::vector<int>> result;
    const int count = (int(free.size()) + most - 1) / most;
    for (int chunk = count - 1; chunk >= 0; --chunk) {
      // Rounded down, with the remainder going to the last chunk: 10 items at 4 each make 3 chunks
      // of 3, 3 and 4.
      const int length = int(free.size()) / count;
      result.emplace_back(free.begin() + chunk * length,
                          chunk == count - 1 ? free.end() : free.begin() + (chunk + 1) * length);
    }
    return result;
  }

  const Edge* edge(int i, int j) const {
    for (const Edge& e : edges[size_t(i)])
      if (e.to == j) return &e;
    return nullptr;
  }
  // False as well for a pair without an edge.
  bool copies(int i, int j) const {
    const Edge* e = edge(i, j);
    return e && e->score > settings.maxSimThr;
  }
  // Stamp 0 means that the picture is not known, so two zeros do not count as the same.
  bool samePicture(int i, int j) const {
    return stamp[size_t(i)] != 0 && stamp[size_t(i)] == stamp[size_t(j)];
  }

  void connect(const std::vector<int>& run, const std::vector<int>& labels) {
    const int t = int(run.size());
    stamp.assign(run.size(), 0);
    if (stamps)
      for (int i = 0; i < t; ++i) stamp[size_t(i)] = table.stamps[size_t(run[size_t(i)])];
    edges.assign(run.size(), {});
    for (int i = 0; i < t; ++i)
      for (int j = i + 1; j < t; ++j) {
        const float s = table.at(run[size_t(i)], run[size_t(j)]);
        // Written as a negation so that NAN is dropped too. Pairs that both have a label are left
        // out because neither can join anything. The loops leave each list sorted by neighbour, so
        // searches with a strict comparison favour the lower position.
        if (!(s > thr) || (labels[size_t(i)] != -1 && labels[size_t(j)] != -1)) continue;
        // Items of one picture are linked only if they are near-copies.
        if (samePicture(i, j) && !(s > settings.maxSimThr)) continue;
        edges[size_t(i)].push_back({j, s});
        edges[size_t(j)].push_back({i, s});
      }
  }

  float contribution(float s) const {
    float d = s - thr;
    if (d < 0) d = 0;
    if (s > settings.maxSimThr) {
      double factor = 1.0 - double(s);
      if (factor < 0.01) factor = 0.01;
      // The floor of 0.0002 lies above the 0.0001 at which sowing stops, so an item whose only
      // links are near-copies can still become a seed. With thr 0.99 and s = 1, 0.01 * 0.01 =
      // 0.0001 would otherwise fall short.
      d = std::max(float(double(d) * factor), 0.0002f);
    }
    return d;
  }

  std::vector<int> clusterOne(const std::vector<int>& run, int maxClusterSize) {
    const int t = int(run.size());
    std::vector<int> labels(run.size(), -1);
    connect(run, labels);

    std::vector<float> weight(run.size(), 0.0f);
    for (int i = 0; i < t; ++i) {
      for (const Edge& e : edges[size_t(i)]) weight[size_t(i)] += contribution(e.score);
      // A negative weight marks an item as out of play; without edges it can neither be a seed nor
      // be covered by one.
      if (edges[size_t(i)].empty()) weight[size_t(i)] = -1;
    }
    int seeds = 0;
    while (true) {
      const size_t k = size_t(std::max_element(weight.begin(), weight.end()) - weight.begin());
      if (!(weight[k] > 0.0001f)) break;
      labels[k] = seeds++;
      // The seed's neighbours leave play, so what they contributed is taken from their own
      // neighbours. Those already out are skipped, as their share was subtracted before.
      for (const Edge& y : edges[k])
        if (!(weight[size_t(y.to)] < 0))
          for (const Edge& z : edges[size_t(y.to)]) weight[size_t(z.to)] -= contribution(z.score);
      for (const Edge& y : edges[k]) weight[size_t(y.to)] = -1;
      weight[k] = -1;
    }
    if (seeds == 0) return labels;
    grow(labels);
    if (settings.fuseThr < 1) fuse(labels);
    dissolve(labels);
    // Splitting comes last: a limit of 1 makes clusters of one, which dissolve would break up
    // again.
    if (maxClusterSize > 0) split(labels, maxClusterSize);
    return labels;
  }

  void grow(std::vector<int>& labels) {
    const int t = int(labels.size());
    const int clusters = largest(labels) + 1;
    if (clusters == 0) return;
    // The first c places hold labelled items, the rest those still waiting. The swaps here and
    // below set the order in which equal scores are found.
    std::vector<int> order(labels.size());
    for (int i = 0; i < t; ++i) order[size_t(i)] = i;
    int c = 0;
    for (int i = 0; i < t; ++i)
      if (labels[size_t(i)] != -1) std::swap(order[size_t(c++)], order[size_t(i)]);

    // barred[u][label] says that this cluster holds an item of u's picture that is not a near-copy
    // of u.
    std::vector<std::vector<bool>> barred(labels.size(), std::vector<bool>(size_t(clusters)));
    for (int u = 0; u < t; ++u)
      for (int j = 0; j < t; ++j)
        if (labels[size_t(u)] == -1 && labels[size_t(j)] >= 0 && u != j && samePicture(u, j) &&
            !copies(u, j))
          barred[size_t(u)][size_t(labels[size_t(j)])] = true;
    std::vector<int> best(labels.size(), -1);
    std::vector<float> bestScore(labels.size(), -FLT_MAX);
    // Finds u's best labelled neighbour from scratch, passing over barred clusters.
    const auto seek = [&](int u) {
      best[size_t(u)] = -1;
      bestScore[size_t(u)] = -FLT_MAX;
      for (const Edge& e : edges[size_t(u)]) {
        const int label = labels[size_t(e.to)];
        if (label == -1 || barred[size_t(u)][size_t(label)] || !(e.score > bestScore[size_t(u)]))
          continue;
        best[size_t(u)] = e.to;
        bestScore[size_t(u)] = e.score;
      }
    };
    for (int u = 0; u < t; ++u)
      if (labels[size_t(u)] == -1) seek(u);

    while (true) {
      int found = -1;
      float highest = thr;
      for (int p = c; p < t; ++p)
        if (bestScore[size_t(order[size_t(p)])] > highest) {
          highest = bestScore[size_t(order[size_t(p)])];
          found = p;
        }
      if (found == -1) return;
      const int u = order[size_t(found)];
      const int joined = labels[size_t(best[size_t(u)])];
      labels[size_t(u)] = joined;
      std::swap(order[size_t(found)], order[size_t(c++)]);
      // u is now a possible target. Entries of labelled items may change too, which has no effect
      // because the search above starts at place c.
      for (const Edge& y : edges[size_t(u)])
        if (y.score > bestScore[size_t(y.to)] && !barred[size_t(y.to)][size_t(joined)]) {
          best[size_t(y.to)] = u;
          bestScore[size_t(y.to)] = y.score;
        }
      for (int j = 0; j < t; ++j) {
        if (j == u || !samePicture(u, j) || copies(u, j)) continue;
        barred[size_t(j)][size_t(joined)] = true;
        // The cluster that j was heading for is now closed to it, so its next best has to be found
        // before the next round.
        if (best[size_t(j)] != -1 && labels[size_t(best[size_t(j)])] == joined) seek(j);
      }
    }
  }

  void fuse(std::vector<int>& labels) {
    const int clusters = largest(labels) + 1;
    const size_t count = size_t(clusters);
    // Counts the edges between two clusters. Edges are stored at both ends, so the table is
    // symmetric. Neither these counts nor the sizes are updated when clusters fuse.
    std::vector<std::vector<int>> links(count, std::vector<int>(count));
    kbs_IntArr size(clusters);
    for (size_t i = 0; i < labels.size(); ++i) {
      if (labels[i] == -1) continue;
      ++size[labels[i]];
      for (const Edge& y : edges[i])
        if (labels[size_t(y.to)] != -1) ++links[size_t(labels[i])][size_t(labels[size_t(y.to)])];
    }
    kbs_IntArr sorted;
    // Larger clusters come first, so smaller ones are absorbed into them; the index sort also
    // settles the order of equal sizes.
    const kbs_IntArr order = sorted.sortIndexed(size, kbs_DESCENDING);
    std::vector<int> home = valuesOf(order);  // of the clusters in this order
    for (size_t a = 0; a < count; ++a)
      for (size_t b = a + 1; b < count; ++b) {
        // The second cluster is absorbed if it has not been already and has enough edges to the
        // first: with size 4 and fuseThr 0.5 it takes at least 3. If the first was itself
        // absorbed, home[a] leads to where it went.
        const int first = order[int(a)], second = order[int(b)];
        if (home[b] != second ||
            !(float(links[size_t(first)][size_t(second)]) > float(size[second]) * settings.fuseThr))
          continue;
        home[b] = home[a];
        std::replace(labels.begin(), labels.end(), second, home[a]);
      }
  }

  void dissolve(std::vector<int>& labels) {
    // Going down, the labels that move by one have already been checked.
    for (int c = largest(labels); c >= 0; --c) {
      if (std::count(labels.begin(), labels.end(), c) > 1) continue;
      const int leaving = int(std::find(labels.begin(), labels.end(), c) - labels.begin());
      for (int& label : labels)
        if (label > c) --label;
      // The label was empty, as fusing leaves them; closing the gap was all there was to do.
      if (leaving == int(labels.size())) continue;
      labels[size_t(leaving)] = -1;
      const auto barred = [&](int label) {
        for (int j = 0; j < int(labels.size()); ++j)
          if (j != leaving && labels[size_t(j)] == label && samePicture(leaving, j) &&
              !copies(leaving, j))
            return true;
        return false;
      };
      // The single item may join its best linked cluster that is not barred to it, even another
      // single one, which then counts two and stays. Without such a home it ends unlabelled.
      float highest = thr;
      int home = -1;
      for (const Edge& y : edges[size_t(leaving)]) {
        const int label = labels[size_t(y.to)];
        if (label == -1 || !(y.score > highest) || barred(label)) continue;
        highest = y.score;
        home = label;
      }
      labels[size_t(leaving)] = home;
    }
  }

  static void split(std::vector<int>& labels, int maxClusterSize) {
    for (int c = largest(labels) + 1; c >= 0; --c) {
      const int n = int(std::count(labels.begin(), labels.end(), c));
      if (n <= maxClusterSize) continue;
      // Five items with a limit of 2 make three parts, dealt in turn as c, c + 1, c + 2, c, c + 1.
      // Labels above c move up by 2 to make room, and going down means that these have been split
      // already.
      const int parts = (n + maxClusterSize - 1) / maxClusterSize;
      int k = 0;
      for (int& label : labels) {
        if (label > c) {
          label += parts - 1;
        } else if (label == c) {
          label = c + k % parts;
          ++k;
        }
      }
    }
  }
};

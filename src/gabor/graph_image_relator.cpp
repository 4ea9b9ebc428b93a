/*
 * Compares the nodes of a bunch graph with the jets of an image, giving each node a similarity and
 * a displacement, and the graph the mean similarity. All comparisons end in `compareNode`, which
 * applies the settings. For the graph and image held by the relator, `nodeDispSimilarity` stands
 * in front of it and remembers the results by node and place. Const methods write these visits and
 * other working arrays, so threads must not share a relator.
 */
#include "gabor/graph_image_relator.h"

#include <algorithm>

#include "gabor/on_demand_jet_image.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_DispGraphImageRelator, kvc_GraphImageRelator);

kgc_DispGraphImageRelator& kgc_DispGraphImageRelator::operator=(
    const kgc_DispGraphImageRelator& other) {
  // Only the settings are taken over; this object goes on holding its own graph and image.
  settings_ = other.settings_;
  forget();
  return *this;
}

bool kgc_DispGraphImageRelator::operator==(const kbs_Object& other) const {
  const auto* relator = kbs_maybe<kgc_DispGraphImageRelator>(&other);
  return relator && kvc_GraphImageRelator::operator==(other) && settings_ == relator->settings_;
}

bool kgc_DispGraphImageRelator::acceptsFirst(const kbs_ClassId& cueClass) const {
  return cueClass.isKindOf(kgc_APhBunchGraph::descriptor());
}

void kgc_DispGraphImageRelator::setGraph(const krt_TmplPtr<kvc_CueGraph>& graph) {
  // An empty pointer is allowed, to let go of the graph. Other graphs must be of this class
  // because `compareNode` reads their cues as a kgc_APhBunchCueArr.
  krt_require(!graph || graph->isKindOf(kgc_APhBunchGraph::descriptor()));
  kvc_GraphImageRelator::setGraph(graph);
  forget();
}

void kgc_DispGraphImageRelator::setImage(const krt_TmplPtr<kvc_CueImage>& image) {
  kvc_GraphImageRelator::setImage(image);
  // A visit records neither the image nor the graph it was computed for, so old ones would answer
  // for the new image.
  forget();
}

float kgc_DispGraphImageRelator::compareNode(const kvc_CueGraph& graph, int32_t i,
                                             const kvc_CueImage& image, const kts_Float2DVec& p,
                                             kts_Float2DVec& disp) const {
  const auto& bunches = graph.cueCollectionRef.as<kgc_APhBunchCueArr>();
  const kgc_APhBunchCue& bunch = bunches.element(i);
  const float fraction = settings_.fastDispFraction;
  if (settings_.ignoreHighLevels <= 0 && settings_.ignoreLowLevels <= 0) {
    const auto& jet = kbs_as<kgc_APhCue>(image.cueAt(p.x, p.y));
    return fraction == 1
               ? kgc_bunchPhaseSimilarity(bunch, jet, disp)
               : kgc_bunchFastPhaseSimilarity(bunch, jet, fraction, disp, scores_, indices_);
  }

  const kgc_GaborParam& bank = bunches.bank();
  const int32_t kernels = bank.kernelCount();
  // With three levels of two directions, ignoring one level at each end gives first 2 and end 4,
  // so kernels 2 and 3 are compared. `levelStart` returns 1 even for an empty bank, hence the
  // upper limit. If the ignored levels overlap, end falls below first and the count becomes 0.
  // Both searches need a decreasing bank.
  const int32_t first = std::min(bank.levelStart(std::max(settings_.ignoreHighLevels, 0)), kernels);
  const int32_t end = bank.levelStartFromEnd(std::max(settings_.ignoreLowLevels, 0));
  const int32_t count = std::max(end - first, 0);
  const auto* onDemand = kbs_maybe<kgc_APhSpcCueImg>(&image);
  const auto& jet =
      onDemand ? onDemand->cueRange(p, first, count) : kbs_as<kgc_APhCue>(image.cueAt(p.x, p.y));
  return fraction == 1 ? kgc_bunchPhaseSimilarityRange(bunch, jet, first, count, disp)
                       : kgc_bunchFastPhaseSimilarityRange(bunch, jet, fraction, first, count, disp,
                                                           scores_, indices_);
}

float kgc_DispGraphImageRelator::relateGraph(const kvc_CueGraph& graph,
                                             const kge_Cluster2D& positions,
                                             const kvc_CueImage& image) const {
  return dispRelateGraph(graph, positions, image, disps_, sims_);
}

float kgc_DispGraphImageRelator::dispRelateGraph(const kvc_CueGraph& graph,
                                                 const kge_Cluster2D& positions,
                                                 const kvc_CueImage& image, kts_Float2DVecArr& disp,
                                                 kbs_FloatArr& sims) const {
  // Visits belong to the held pair, which is recognised by address: an equal copy of the graph or
  // image is compared afresh.
  const bool held = holdsBoth() && &graph == &this->graph() && &image == &this->image();
  const int32_t count = positions.size();
  disp.setSize(count);
  disp.fill({});
  sims.setSize(count);
  float sum = 0;
  for (int32_t i = 0; i < count; ++i) {
    sims[i] = held ? nodeDispSimilarity(i, positions[i], disp[i])
                   : compareNode(graph, i, image, positions[i], disp[i]);
    sum += sims[i];
  }
  // The mean is taken over the positions, where position i belongs to node i; nodes beyond them
  // are not compared.
  return count == 0 ? 0 : sum / float(count);
}

float kgc_DispGraphImageRelator::nodeSimilarity(int32_t i, const kts_Float2DVec& p) const {
  kts_Float2DVec disp;
  return nodeDispSimilarity(i, p, disp);
}

float kgc_DispGraphImageRelator::nodeDispSimilarity(int32_t i, const kts_Float2DVec& p,
                                                    kts_Float2DVec& disp) const {
  const int32_t most = settings_.cachedPositions;
  if (most <= 0) return compareNode(graph(), i, image(), p, disp);
  // The list of nodes grows only when a result is stored, so a node not visited so far may lie
  // beyond its end.
  if (i >= 0 && i < visits_.size()) {
    for (const Visit& visit : visits_[i])
      if (visit.place == p) {
        disp = visit.disp;
        return visit.similarity;
      }
  }

  Visit visit;
  visit.place = p;
  visit.similarity = compareNode(graph(), i, image(), p, visit.disp);
  if (visits_.size() <= i) visits_.resize(i + 1);
  krt_TmplArr<Visit>& visits = visits_[i];
  // Once the list is full, each new place overwrites the last slot, and the earlier ones stay.
  // With room for 3, visits to A, B, C and D leave A, B and D.
  if (visits.size() < most)
    visits.append(visit);
  else
    visits[most - 1] = visit;
  disp = visit.disp;
  return visit.similarity;
}

void kgc_DispGraphImageRelator::fields(kbs_FieldIo& io) {
  io.version(100);
  io("fast disp fraction = ", settings_.fastDispFraction);
  io("ignore high levels = ", settings_.ignoreHighLevels);
  io("ignore low levels =  ", settings_.ignoreLowLevels);
  io("cached positions =   ", settings_.cachedPositions);
  // The similarities depend on the settings just read, so those computed under the former ones
  // can't be kept.
  if (io.reading()) forget();
}

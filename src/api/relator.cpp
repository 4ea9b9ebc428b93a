#include <idrel/face.h>

#include <algorithm>
#include <utility>

#include "api/templates.h"
#include "cue/cluster/advanced_sow_grow_relator.h"
#include "cue/cluster/clustering.h"
#include "cue/cluster/sow_grow_cluster_relator.h"
#include "cue/external_cue.h"
#include "cue/gallery.h"
#include "cue/relate_mem.h"
#include "cue/template_form.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_ref.h"
#include "kernel/runtime/mem_in_stream.h"

struct qmx_Relator::State {
  const void* const* gallery = nullptr;
  uint32_t gallerySize = 0;
  bool check = true;
  kbs_ObjectRef relator;

  kvc_Relator* loaded() const { return relator.asOptional<kvc_Relator>(); }

  void load(const kbs_ObjectRef& read) {
    kvc_Relator& loaded = read.as<kvc_Relator>();
    krt_require(!loaded.isKindOf(qfr_SowGrowClusterRelator::descriptor()) &&
                !loaded.isKindOf(qfr_AdvancedSowGrowRelator::descriptor()));
    relator.object = &loaded;
  }

  void requireIntact(const void* const* templates, uint32_t count) const {
    if (check) qmx_checkTemplates(templates, count);
  }

  float score(const void* a, const void* b) const {
    krt_require(a && b);
    const uint32_t* x = qmx_words(a);
    const uint32_t* y = qmx_words(b);
    const kvc_Relator* own = loaded();
    if (!own) return kvc_relateTemplates(x, y);
    return own->relateMem(x, kvc_wordsOf(x), y, kvc_wordsOf(y));
  }

  kvc_Clusterer& clusterer() const {
    kvc_Clusterer* found = relator.as<kvc_Relator>().clusterer();
    krt_require(found);
    return *found;
  }
  kvc_ClusterRelator& clusterRelator() const {
    kvc_ClusterRelator* found = relator.as<kvc_Relator>().clusterRelator();
    krt_require(found);
    return *found;
  }
  // Scores pairs with the application's function, or with the loaded relator.
  kvc_ExtRelator pairRelator(qmx_Similarity similarity = nullptr, void* user = nullptr) const {
    kvc_ExtRelator pairs;
    pairs.function = similarity;
    pairs.userData = user;
    pairs.inner = loaded();
    return pairs;
  }
};

namespace {

// The clusterers write into the application's own array.
void view(int* labels, uint32_t count, kbs_IntArr& out) {
  krt_require(count <= INT32_MAX && (labels || count == 0));
  out.lend(labels, int32_t(count));
}

// Where a long has 64 bits, the clusterers work on a copy, in which every negative label is -1.
// Templates that find no group keep the label that the application gave them.
template <class Work>
int withIntLabels(long* labels, uint32_t count, const Work& work) {
  krt_require(count <= INT32_MAX && (labels || count == 0));
  kbs_IntArr copy{int32_t(count)};
  std::transform(labels, labels + count, copy.begin(), [](long label) {
    krt_require(label < 0 || std::in_range<int32_t>(label));
    return label < 0 ? -1 : int32_t(label);
  });
  const int result = work(copy.data());
  for (int32_t i = 0; i < copy.size(); ++i)
    if (copy[i] != -1) labels[i] = copy[i];
  return result;
}

}  // namespace

void qmx_Relator::rawInit() { state_ = new State; }

qmx_Relator::qmx_Relator() { rawInit(); }

qmx_Relator::qmx_Relator(const qmx_Relator& other) {
  rawInit();
  *state_ = *other.state_;
}

qmx_Relator::~qmx_Relator() { delete state_; }

qmx_Relator& qmx_Relator::operator=(const qmx_Relator& other) {
  *state_ = *other.state_;
  return *this;
}

kvc_Relator* qmx_Relator::internalRelatorPtr() const { return state_->loaded(); }

void qmx_Relator::consistencyCheck(bool on) { state_->check = on; }

void qmx_Relator::read(const char* fileName) {
  kbs_ObjectRef read;
  read.readFromFile(fileName);
  state_->load(read);
}

void qmx_Relator::read(const void* data, unsigned int size) {
  ksm_MemInStream in(data, size, ksm_DETECT);
  kbs_ObjectRef read;
  read.read(in);
  state_->load(read);
}

float qmx_Relator::compare(const void* templateA, const void* templateB) const {
  state_->requireIntact(&templateA, 1);
  state_->requireIntact(&templateB, 1);
  return state_->score(templateA, templateB);
}

void qmx_Relator::assignGallery(const void* const* templates, unsigned int count) {
  krt_require(templates || count == 0);
  state_->requireIntact(templates, count);
  state_->gallery = templates;
  state_->gallerySize = count;
}

unsigned int qmx_Relator::compareToGallery(const void* probe, float* scores, unsigned int first,
                                           unsigned int count) const {
  state_->requireIntact(&probe, 1);
  first = std::min(first, state_->gallerySize);
  count = std::min(count, state_->gallerySize - first);
  if (count == 0) return 0;
  krt_require(probe && scores);
  const kvc_Gallery gallery = {state_->gallery + first, count};
  if (const kvc_Relator* own = state_->loaded())
    own->relateGallery(qmx_words(probe), gallery, scores);
  else
    kvc_relateTemplates(qmx_words(probe), gallery, scores);
  return count;
}

int qmx_Relator::createClusters(const void* const* templates, int* labels, unsigned int count,
                                float threshold, int maxClusterSize, qmx_Similarity similarity,
                                void* user) const {
  state_->requireIntact(templates, count);
  kbs_IntArr labelArr;
  view(labels, count, labelArr);
  return state_->clusterer().createClusters(*qmx_viewTemplates(templates, count),
                                            state_->pairRelator(similarity, user), labelArr,
                                            threshold, maxClusterSize);
}

int qmx_Relator::createClusters(const void* const* templates, long* labels, unsigned int count,
                                float threshold, int maxClusterSize, qmx_Similarity similarity,
                                void* user) const {
  return withIntLabels(labels, count, [&](int* intLabels) {
    return createClusters(templates, intLabels, count, threshold, maxClusterSize, similarity, user);
  });
}

int qmx_Relator::assignClusters(const void* const* templates, int* labels, unsigned int count,
                                float threshold, qmx_Similarity similarity, void* user) const {
  state_->requireIntact(templates, count);
  kbs_IntArr labelArr;
  view(labels, count, labelArr);
  return state_->clusterer().assignClusters(*qmx_viewTemplates(templates, count),
                                            state_->pairRelator(similarity, user), labelArr,
                                            threshold);
}

int qmx_Relator::assignClusters(const void* const* templates, long* labels, unsigned int count,
                                float threshold, qmx_Similarity similarity, void* user) const {
  return withIntLabels(labels, count, [&](int* intLabels) {
    return assignClusters(templates, intLabels, count, threshold, similarity, user);
  });
}

int qmx_Relator::createClusterSubSet(const void* const* templates, unsigned int count,
                                     unsigned int subsetSize, int* indices) const {
  state_->requireIntact(templates, count);
  const int32_t wanted = int32_t(std::min<uint32_t>(subsetSize, INT32_MAX));
  kbs_IntArr chosen;
  state_->clusterer().createClusterSubSet(*qmx_viewTemplates(templates, count),
                                          state_->pairRelator(), wanted, chosen);
  // The caller's array need not hold more than this.
  const uint32_t found = std::min({uint32_t(chosen.size()), count, subsetSize});
  krt_require(indices || found == 0);
  std::copy_n(chosen.begin(), found, indices);
  return int(found);
}

float qmx_Relator::compareClusters(const void* const* clusterA, unsigned int countA,
                                   const void* const* clusterB, unsigned int countB) const {
  state_->requireIntact(clusterA, countA);
  state_->requireIntact(clusterB, countB);
  return state_->clusterRelator().compareClusters(state_->pairRelator(),
                                                  *qmx_viewTemplates(clusterA, countA),
                                                  *qmx_viewTemplates(clusterB, countB));
}

float qmx_Relator::compareToCluster(const void* probe, const void* const* cluster,
                                    unsigned int count) const {
  state_->requireIntact(&probe, 1);
  state_->requireIntact(cluster, count);
  return state_->clusterRelator().compareToCluster(
      state_->pairRelator(), kvc_ExtCue(qmx_words(probe)), *qmx_viewTemplates(cluster, count));
}

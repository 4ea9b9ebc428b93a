/*
 * Keeps a searcher behind the public class: it is read from a file or from memory, gets its
 * gallery from assign(), and then answers search(). The state holds the searcher together with the
 * cues and the relator that it may point to. Reading or copying a searcher drops the gallery, so
 * assign() has to come again before the next search. Clustering steps and cluster files go
 * straight to the searcher.
 */
#include <idrel/face.h>

#include <algorithm>

#include "api/templates.h"
#include "cue/external_cue.h"
#include "cue/search/searcher.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_ref.h"
#include "kernel/runtime/mem_in_stream.h"

// A searcher may point to the cues of its gallery and to the relator; both live as long as it works
// with them. The two are null until a gallery is assigned.
struct qmx_SearchEngine::State {
  kbs_ObjectRef searcher;
  krt_TmplPtr<kbs_ObjectArr> cues;
  krt_TmplPtr<kvc_Relator> relator;

  void load(const kbs_ObjectRef& read) { replace(&read.as<kvc_Searcher>()); }

  // The searcher is replaced first because the old one may point to the cues and the relator that
  // are dropped after it.
  void replace(const krt_TmplPtr<kbs_Object>& newSearcher) {
    searcher.object = newSearcher;
    cues = nullptr;
    relator = nullptr;
  }

  kvc_Searcher& loaded() const { return searcher.as<kvc_Searcher>(); }
};

void qmx_SearchEngine::rawInit() { state_ = new State; }

qmx_SearchEngine::qmx_SearchEngine() { rawInit(); }

qmx_SearchEngine::qmx_SearchEngine(const qmx_SearchEngine& other) {
  // The assignment below works on state_, so it has to exist by then.
  rawInit();
  *this = other;
}

qmx_SearchEngine::~qmx_SearchEngine() { delete state_; }

qmx_SearchEngine& qmx_SearchEngine::operator=(const qmx_SearchEngine& other) {
  if (this != &other) state_->replace(kbs_ObjectRef(other.state_->searcher).object);
  return *this;
}

void qmx_SearchEngine::read(const char* fileName) {
  // Reading into a local reference keeps the current searcher and gallery until the new one has
  // been read.
  kbs_ObjectRef read;
  read.readFromFile(fileName);
  state_->load(read);
}

void qmx_SearchEngine::read(const void* data, unsigned int size) {
  ksm_MemInStream in(data, size, ksm_DETECT);
  kbs_ObjectRef read;
  read.read(in);
  state_->load(read);
}

void qmx_SearchEngine::assign(const void* const* templates, int count, const qmx_Relator& relator) {
  kvc_Searcher& searcher = state_->loaded();
  const krt_TmplPtr<kvc_Relator> inner = relator.internalRelatorPtr();
  krt_require(bool(inner));
  // A negative count is taken as an empty gallery.
  const uint32_t size = uint32_t(std::max(count, 0));
  qmx_checkTemplates(templates, size);

  const krt_TmplPtr<kbs_ObjectArr> cues = qmx_viewTemplates(templates, size);
  kvc_ExtRelator pairs;
  pairs.inner = inner.get();
  searcher.assign(*cues, pairs);
  // The old cues and relator may go only now, since the searcher could point to them until it was
  // given the new ones.
  state_->cues = cues;
  state_->relator = inner;
}

int qmx_SearchEngine::search(const void* probe, int maxResults, int* ids, float* scores) const {
  kvc_Searcher& searcher = state_->loaded();
  const int32_t most = std::max(maxResults, 0);
  krt_require(state_->cues && (most == 0 || (ids && scores)));
  qmx_checkTemplates(&probe, 1);
  // Places past the last result keep these values: with maxResults 5 and 2 found, ids[2] to ids[4]
  // stay -1.
  std::fill_n(ids, most, -1);
  std::fill_n(scores, most, 0.0f);

  kbs_IntArr foundIds;
  kbs_FloatArr foundScores;
  const int32_t found = searcher.search(kvc_ExtCue(qmx_words(probe)), most, foundIds, foundScores);
  krt_require(found <= most && found <= foundIds.size() && found <= foundScores.size());
  std::copy_n(foundIds.begin(), found, ids);
  std::copy_n(foundScores.begin(), found, scores);
  return found;
}

int qmx_SearchEngine::clusterStep(float* progress) {
  return state_->loaded().clusterStep(progress);
}

void qmx_SearchEngine::saveClusterData(const char* fileName) const {
  state_->loaded().saveClusterData(fileName, ksm_BINARY);
}

void qmx_SearchEngine::loadClusterData(const char* fileName) {
  state_->loaded().loadClusterData(fileName);
}

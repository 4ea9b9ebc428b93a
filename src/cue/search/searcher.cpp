/*
 * Holds what searchers share: the files for cluster data are opened here, while the virtual read
 * and write methods decide what is in them.
 */
#include "cue/search/searcher.h"

#include "kernel/basic/string.h"
#include "kernel/runtime/object_class.h"
#include "kernel/runtime/open_stream.h"

KBS_ABSTRACT_CLASS(kvc_Searcher, kbs_Object);

int32_t kvc_Searcher::clusterStep(float* progress) {
  if (progress) *progress = 1;
  return 0;
}

void kvc_Searcher::saveClusterData(const char* path, uint32_t mode) const {
  const krt_TmplPtr<ksm_FileOutStream> out = ksm_openOutStream(path, int32_t(mode), true);
  writeClusterData(*out);
  out->close();  // a write error must be fatal here, not in the destructor
}

void kvc_Searcher::loadClusterData(const char* path) {
  readClusterData(*ksm_openInStream(path, ksm_DETECT));
}

// Compares the kind of object only; galleries and relators play no part.
bool kvc_Searcher::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

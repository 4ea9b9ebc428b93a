// Finds the cues of a gallery that are most like a probe.
#pragma once

#include "kernel/runtime/object_impl.h"

class kbs_FloatArr;
class kbs_IntArr;
class kbs_ObjectArr;
class krt_String;
class kvc_Cue;
class kvc_Relator;

class kvc_Searcher : public kbs_ObjectImpl<kvc_Searcher, kbs_Object> {
 public:
  virtual int32_t assign(const kbs_ObjectArr& gallery, const kvc_Relator& relator) = 0;

  // A searcher may order its gallery beforehand, step by step, and keep that order in a file. The
  // default has nothing to order: it reports 1 as progress, if asked, and 0 steps left.
  virtual int32_t clusterStep(float* progress);
  virtual void writeClusterData(ksm_OutStream&) const {}
  virtual void readClusterData(ksm_InStream&) {}
  void saveClusterData(const char* path, uint32_t mode) const;
  void loadClusterData(const char* path);

  // The positions of the best `n` in the gallery and their scores; returns how many.
  virtual int32_t search(const kvc_Cue& probe, int32_t n, kbs_IntArr& indices,
                         kbs_FloatArr& scores) = 0;

  bool operator==(const kbs_Object& other) const override;
};

/*
 * Compares clusterers and cluster relators by kind alone, and finds unused label numbers for new
 * clusters.
 */
#include "cue/cluster/clustering.h"

#include <algorithm>

#include "kernel/basic/int_arr.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kvc_Clusterer, kbs_Object);
KBS_ABSTRACT_CLASS(kvc_ClusterRelator, kbs_Object);

bool kvc_Clusterer::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

bool kvc_ClusterRelator::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

kbs_IntArr kvc_newLabels(const kbs_IntArr& labels, int32_t cues, int32_t count) {
  // Without any labels the numbering thus starts at 0.
  int32_t highest = -1;
  for (int32_t i = 0; i < cues; ++i) highest = std::max(highest, labels[i]);
  kbs_IntArr made(count);
  int32_t next = 0;
  while (next < count && highest < INT32_MAX) made[next++] = ++highest;
  if (next == count) return made;

  // Each cue has one label at most, so the free ones below the number of cues are enough.
  krt_TmplArr<bool> taken(cues);
  for (int32_t i = 0; i < cues; ++i)
    if (labels[i] >= 0 && labels[i] < cues) taken[labels[i]] = true;
  // If the highest label is INT32_MAX - 1 and three are wanted, the loop above supplies INT32_MAX
  // and this one the two lowest free numbers.
  for (int32_t label = 0; next < count; ++label)
    if (!taken[label]) made[next++] = label;
  return made;
}

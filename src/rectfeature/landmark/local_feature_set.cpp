/*
 * Reads, stores and hands out the landmark model. Its list holds one kbs_ObjectSet per landmark,
 * with its parts under the ids of EntryId. Data before version 102 comes as parallel arrays, which
 * readParallelArrays turns into such sets, so entry has to know one layout only.
 */
#include "rectfeature/landmark/local_feature_set.h"

#include "kernel/basic/object_set.h"
#include "kernel/basic/string_list.h"
#include "kernel/runtime/object_class.h"
#include "tensor/float3d_arrs.h"

KBS_CLASS(krf_LocalFeatureSet, kbs_Object);

namespace {

enum EntryId : int32_t { featureId = 0, searchId = 1, tagId = 2 };

}  // namespace

// The feature in the result is a reference to the one in localList, so the result must not be used
// after the list has changed.
krf_LocalFeatureSet::Entry krf_LocalFeatureSet::entry(int32_t index) const {
  const auto& entry = localList.elementAs<kbs_ObjectSet>(index);
  const auto& search = entry.elementAs<kts_Float3DVecArr>(searchId);
  krt_require(search.size() >= 3);
  return {entry.elementAs<krf_Feature>(featureId), kts_Float2DVec(search[0]), search[0].z,
          kts_Float2DVec(search[1]), kts_Float2DVec(search[2])};
}

void krf_LocalFeatureSet::clear() {
  refGraphRef.clear();
  localList.clear();
}

void krf_LocalFeatureSet::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(102);
  if (version < 102) return readParallelArrays(io, version == 101);
  io("ref graph ref = ", refGraphRef);
  io("local list =    ", localList);
}

void krf_LocalFeatureSet::readParallelArrays(kbs_FieldIo& io, bool withTags) {
  kgp_SpatialGraph graph;
  kbs_ObjectArr features;
  kts_Float3DVecArr positions, ranges, steps;
  kbs_StringList tags;
  io("ref graph =", graph);
  io("feature arr =", features);
  io("pos arr =", positions);
  io("rng arr =", ranges);
  io("stp arr =", steps);
  // Version 100 has no tags. Blank ones in the same number let the check and the loop below serve
  // both versions.
  if (withTags)
    io("tag list =", tags);
  else
    tags.setSize(features.size());
  // Longer arrays are accepted and their surplus is ignored; a shorter one would be read past its
  // end.
  krt_require(std::min({positions.size(), ranges.size(), steps.size(), tags.size()}) >=
              features.size());

  clear();
  refGraphRef.setClone(graph);
  for (int32_t i = 0; i < features.size(); ++i) {
    kts_Float3DVecArr search;
    for (const kts_Float3DVec& vector : {positions[i], ranges[i], steps[i]}) search.append(vector);
    auto& entry =
        kbs_as<kbs_ObjectSet>(*localList.appendEmpty().create(kbs_ObjectSet::descriptor()));
    entry.insert(featureId) = std::move(features[i]);
    entry.set(searchId, search);
    entry.set(tagId, kbs_StringObj(tags[i]));
  }
}

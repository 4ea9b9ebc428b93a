// One node of a decision tree. Its feature's response leads to the upper node when it reaches the
// threshold, else to the lower one. A node without a feature scores 1.
#pragma once

#include "kernel/basic/object_ref.h"
#include "rectfeature/feature/feature.h"

class krf_Stages;

// How a node is evaluated. With any other value both sides lead on, and a missing child scores 1.
enum krf_NodePath : int32_t {
  krf_CHAIN_PATH = 0,   // The score is the mean margin along the way, whatever paths follow.
  krf_UPPER_PATH = 1,   // The lower side scores -1.
  krf_LOWER_PATH = -1,  // The upper side scores -1.
};

class krf_NodeFeature : public kbs_ObjectImpl<krf_NodeFeature, krf_Feature> {
 public:
  float threshold = 0;
  int32_t id = 0;
  int32_t path = krf_CHAIN_PATH;
  float fpr = 0;  // two statistics that are only carried along
  float fnr = 0;

  // Null for what the node doesn't have. The classes were checked when it was read.
  const krf_Feature* feature() const { return static_cast<krf_Feature*>(feature_.object.get()); }
  krf_NodeFeature* upperNode() const { return static_cast<krf_NodeFeature*>(upper_.object.get()); }
  krf_NodeFeature* lowerNode() const { return static_cast<krf_NodeFeature*>(lower_.object.get()); }

  // The first node with that id, or null. A node comes before its upper, then its lower side.
  krf_NodeFeature* findNode(int32_t wantedId);
  // Attaches a copy where the upper and lower paths end. Fatal for any other path on the way, and
  // for an id that is there already.
  void insertNode(const krf_NodeFeature& node);
  void clearPaths();  // here and below
  // Becomes a chain of upper nodes, one for each stage.
  void assignChain(const krf_Stages& stages);

  // Those of the feature; fatal without one.
  const kge_Cluster2D& refCluster() const override { return ownFeature().refCluster(); }
  const kbs_IntArr& refIdArr() const override { return ownFeature().refIdArr(); }
  int32_t patchWidth() const override { return ownFeature().patchWidth(); }
  int32_t patchHeight() const override { return ownFeature().patchHeight(); }

  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                 int32_t mirrorMode) const override;
  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale) const override;
  float evaluatePatch(const kim_IntImage& patchIntegral, float scale) const override;

  krf_Feature& assign(const krf_Feature& other) override;
  void clear() override;  // releases the feature and both children
  void fields(kbs_FieldIo& io);

 private:
  const krf_Feature& ownFeature() const;
  template <class Respond>
  float treeScore(Respond respond) const;
  template <class Respond>
  float chainScore(Respond respond) const;

  kbs_ObjectRef feature_;
  kbs_ObjectRef upper_;
  kbs_ObjectRef lower_;
};

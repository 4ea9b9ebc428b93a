// Matches a bunch graph with an image of jets. Each node gets the similarity of its bunch with the
// image's jet at its place, and the displacement of the best jet of the bunch: where to look next.
// The score is the mean over the nodes.
//
// For the held graph and image it caches the results at a few positions of each node, until either
// is set again. After changing the image in place, call `setImage` again.
#pragma once

#include "cue/graph_image_relator.h"
#include "gabor/bunch_graph.h"

class kgc_DispGraphImageRelator
    : public kbs_ObjectImpl<kgc_DispGraphImageRelator, kvc_GraphImageRelator> {
 public:
  kgc_DispGraphImageRelator() = default;
  kgc_DispGraphImageRelator(const kgc_DispGraphImageRelator& other) { *this = other; }
  kgc_DispGraphImageRelator& operator=(const kgc_DispGraphImageRelator& other);  // settings only

  bool operator==(const kbs_Object& other) const override;
  bool acceptsFirst(const kbs_ClassId& cueClass) const override;  // bunch graphs

  float relateGraph(const kvc_CueGraph& graph, const kge_Cluster2D& positions,
                    const kvc_CueImage& image) const override;
  float dispRelateGraph(const kvc_CueGraph& graph, const kge_Cluster2D& positions,
                        const kvc_CueImage& image, kts_Float2DVecArr& disp,
                        kbs_FloatArr& sims) const override;

  void setGraph(const krt_TmplPtr<kvc_CueGraph>& graph) override;
  void setImage(const krt_TmplPtr<kvc_CueImage>& image) override;
  float nodeSimilarity(int32_t i, const kts_Float2DVec& p) const override;
  float nodeDispSimilarity(int32_t i, const kts_Float2DVec& p, kts_Float2DVec& disp) const override;

  void fields(kbs_FieldIo& io);

 private:
  struct Settings {
    float fastDispFraction = 1;    // the share of each bunch whose phases are compared
    int32_t ignoreHighLevels = 0;  // how many of the bank's finest levels are left out
    int32_t ignoreLowLevels = 0;   // and how many of its coarsest
    int32_t cachedPositions = 1;   // the size of each node's cache
    bool operator==(const Settings&) const = default;
  };
  struct Visit {
    kts_Float2DVec place;
    kts_Float2DVec disp;
    float similarity = 0;
  };

  void forget() { visits_.clearArr(); }
  float compareNode(const kvc_CueGraph& graph, int32_t i, const kvc_CueImage& image,
                    const kts_Float2DVec& p, kts_Float2DVec& disp) const;

  Settings settings_;
  mutable krt_TmplArr<krt_TmplArr<Visit>> visits_;  // each node's cache; the newest entry is last
  // Scratch buffers.
  mutable kts_Float2DVecArr disps_;
  mutable kbs_FloatArr sims_;
  mutable kbs_FloatArr scores_;
  mutable kbs_IntArr indices_;
};

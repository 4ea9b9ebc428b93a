// Matches a graph of cues with an image of cues: each node's cue with the image's at its place.
#pragma once

#include "cue/cue_graph.h"
#include "cue/cue_image.h"
#include "cue/relator.h"
#include "geometry/cluster2d.h"
#include "kernel/basic/float_arr.h"
#include "tensor/float2d_vec_arr.h"

class kvc_GraphImageRelator : public kbs_ObjectImpl<kvc_GraphImageRelator, kvc_Relator> {
 public:
  kvc_GraphImageRelator() = default;
  kvc_GraphImageRelator(const kvc_GraphImageRelator&) : kvc_GraphImageRelator() {}
  // Assignment does not copy the held graph and image.
  kvc_GraphImageRelator& operator=(const kvc_GraphImageRelator&) { return *this; }

  bool acceptsFirst(const kbs_ClassId& cueClass) const override;   // graphs
  bool acceptsSecond(const kbs_ClassId& cueClass) const override;  // images
  float relate(const kvc_Cue& graph, const kvc_Cue& image) const override;

  // Position i belongs to node i; there are at least as many nodes. The score is that of the
  // graph's integrator, else the mean.
  virtual float relateGraph(const kvc_CueGraph& graph, const kge_Cluster2D& positions,
                            const kvc_CueImage& image) const;
  // Always the mean; also gives each node's displacement and similarity.
  virtual float dispRelateGraph(const kvc_CueGraph& graph, const kge_Cluster2D& positions,
                                const kvc_CueImage& image, kts_Float2DVecArr& disp,
                                kbs_FloatArr& sims) const;

  // The remaining functions work on the graph and the image that are set here.
  virtual void setGraph(const krt_TmplPtr<kvc_CueGraph>& graph) { graph_ = graph; }
  virtual void setImage(const krt_TmplPtr<kvc_CueImage>& image) { image_ = image; }
  virtual float relatePoints(const kge_Cluster2D& positions);
  virtual float dispRelatePoints(const kge_Cluster2D& positions, kts_Float2DVecArr& disp,
                                 kbs_FloatArr& sims);
  virtual float dispRelateHeld(kts_Float2DVecArr& disp, kbs_FloatArr& sims);
  virtual float nodeSimilarity(int32_t i, const kts_Float2DVec& p) const;
  virtual float nodeDispSimilarity(int32_t i, const kts_Float2DVec& p, kts_Float2DVec& disp) const;

  void fields(kbs_FieldIo& io);

 protected:
  bool holdsBoth() const { return graph_ && image_; }
  // Fatal when there is none.
  const kvc_CueGraph& graph() const;
  const kvc_CueImage& image() const;
  const kvc_Cue& nodeCue(int32_t i) const;

 private:
  krt_TmplPtr<kvc_CueGraph> graph_;
  krt_TmplPtr<kvc_CueImage> image_;
  mutable kbs_FloatArr nodeSims_;  // a scratch buffer
};

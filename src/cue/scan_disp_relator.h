// Looks for each node's cue in a square window around the node and reports where it fits best.
#pragma once

#include "cue/graph_image_relator.h"

class kvc_ScanDispGraphImageRelator
    : public kbs_ObjectImpl<kvc_ScanDispGraphImageRelator, kvc_GraphImageRelator> {
 public:
  float scanWidth = 0;  // of the window, in pixels; 0 or less: no search
  float scanStep = 0;
  // In repeated searches of one image, a node reuses the overlap with its last window.
  bool useCache = false;

  kvc_ScanDispGraphImageRelator() = default;
  kvc_ScanDispGraphImageRelator(const kvc_ScanDispGraphImageRelator& other)
      : kvc_ScanDispGraphImageRelator() {
    *this = other;
  }
  kvc_ScanDispGraphImageRelator& operator=(const kvc_ScanDispGraphImageRelator& other);

  float dispRelateGraph(const kvc_CueGraph& graph, const kge_Cluster2D& positions,
                        const kvc_CueImage& image, kts_Float2DVecArr& disp,
                        kbs_FloatArr& sims) const override;
  void setGraph(const krt_TmplPtr<kvc_CueGraph>& graph) override;
  void setImage(const krt_TmplPtr<kvc_CueImage>& image) override;
  float dispRelatePoints(const kge_Cluster2D& positions, kts_Float2DVecArr& disp,
                         kbs_FloatArr& sims) override;
  float nodeDispSimilarity(int32_t i, const kts_Float2DVec& p, kts_Float2DVec& disp) const override;

  void fields(kbs_FieldIo& io);

 private:
  // The similarities of each node's last window, row by row, in one array. It has room for one more
  // window, in which the next is built.
  class ScanCache {
   public:
    struct Node {
      kts_Float2DVec origin;
      kts_Float2DVec disp;
      float sim;  // 0: nothing known
    };
    void reset(int32_t nodes, int32_t side);
    int32_t side() const { return side_; }
    int32_t size() const { return nodes_.size(); }
    Node& operator[](int32_t i) { return nodes_[i]; }
    float* window(int32_t i) { return values_.data() + int64_t(i) * side_ * side_; }
    float* scratch() { return window(size()); }

    bool on = false;

   private:
    int32_t side_ = 0;
    krt_TmplArr<Node> nodes_;
    krt_TmplArr<float> values_;
  };

  float scan(const kvc_Cue& cue, const kts_Float2DVec& p, const kvc_CueImage& image,
             kts_Float2DVec& disp) const;
  void scanCached(int32_t i, const kts_Float2DVec& p);
  int32_t windowSide() const;
  void prepareCache();

  ScanCache cache_;
};

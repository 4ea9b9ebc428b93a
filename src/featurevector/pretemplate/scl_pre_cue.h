// The plain pre-template: the grey picture of a face without loss, and its landmarks.
#pragma once

#include "cue/pre_cue.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"

class qpt_SclPreCue : public kbs_ObjectImpl<qpt_SclPreCue, kvc_PreCue> {
 public:
  int32_t cueId = 0;
  kim_ByteImage crop;
  kgp_SpatialGraph cropGraph;  // in pixels of the crop
  int32_t blobSize = 0;        // only stored: one that was read may be wrong
  uint32_t hash = 0;           // of the binary form; only stored, never checked

  void computeBinarySizeAndHash();  // after everything else has been set

  int32_t id() const override { return cueId; }
  int32_t width() const override { return crop.width(); }
  int32_t height() const override { return crop.height(); }
  bool hasGraph() const override { return true; }
  void graph(kgp_SpatialGraph& out) const override { out = cropGraph; }
  bool hasImage() const override { return true; }
  using kvc_PreCue::image;
  void image(kim_ByteImage& out) const override { out.assign(crop); }

  void fields(kbs_FieldIo& io);

 private:
  void contents(kbs_FieldIo& io);
};

// The compact pre-template: picture, colour and landmarks of a face, each of them coded. They are
// decoded whenever they are asked for, and only then is damage inside them fatal. A picture of
// another size than cropWidth x cropHeight counts as damage.
#pragma once

#include "cue/pre_cue.h"
#include "featurevector/pretemplate/jpv_param.h"
#include "kernel/basic/number_arrs.h"

class qpt_JpvPreCue : public kbs_ObjectImpl<qpt_JpvPreCue, kvc_PreCue> {
 public:
  int32_t cueId = 0;
  int32_t cropWidth = 0;
  int32_t cropHeight = 0;
  int32_t blobSize = 0;   // only stored: one that was read may be wrong
  kbs_ByteArr yData;      // jpv_coder.h
  kbs_ByteArr uvData;     // likewise; empty without colour
  kbs_ByteArr graphData;  // graph_record.h
  float uvScale = 1;      // the size of the coded chroma image relative to the grey one
  qpt_JpvParam yParam;
  qpt_JpvParam uvParam;

  void computeBinarySize();  // after everything else has been set

  int32_t id() const override { return cueId; }
  int32_t width() const override { return cropWidth; }
  int32_t height() const override { return cropHeight; }
  bool hasGraph() const override { return true; }
  void graph(kgp_SpatialGraph& out) const override;
  bool hasImage() const override { return true; }
  using kvc_PreCue::image;
  void image(kim_ByteImage& out) const override;
  bool hasColor() const override { return uvData.size() > 0; }
  void uvImage(kim_UVByteImage& out) const override;  // at the size of the grey image

  void fields(kbs_FieldIo& io);

 private:
  void contents(kbs_FieldIo& io);
};

// Cuts a face out of a picture into a qpt_SclPreCue: a small face as it is, a larger one reduced.
#pragma once

#include "cue/pre_cue.h"
#include "tensor/float3d_vec.h"

class qpt_SclPreCueCreator : public kbs_ObjectImpl<qpt_SclPreCueCreator, kvc_PreCueCreator> {
 public:
  kbs_ObjectRef refGraph;  // a kgp_SpatialGraph
  // Lengths are pixels of a crop at the wanted scale.
  float refDistance = 0;     // of the eyes; must be set
  kts_Float3DVec refCenter;  // of the crop, from the centre of the reference graph
  float refWidth = 0;        // of the face box
  float refHeight = 0;
  // A face of fewer than so many times the wanted size keeps its pixels. Any other is resampled to
  // the wanted size if this is below 2, and else reduced by a whole factor.
  float sclThr = 0;

  const kbs_ClassId& preCueClass() const override;
  // The image is a kim_ByteImage or a kim_SegmLCByteImage.
  void fill(const kim_Image& image, const kgp_SpatialGraph& graph, int32_t id,
            kvc_PreCue& out) const override;

  void fields(kbs_FieldIo& io);
};

// The distance in space of the nodes with the ids 0 and 1; -1 when one of them is missing.
float qpt_eyeDistance(const kgp_SpatialGraph& graph);

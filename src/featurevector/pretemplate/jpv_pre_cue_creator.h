// Cuts a face out of a picture at a fixed scale and codes it into a qpt_JpvPreCue.
#pragma once

#include "cue/pre_cue.h"
#include "detector/ref_distance.h"
#include "featurevector/pretemplate/face_crop.h"
#include "featurevector/pretemplate/jpv_param.h"
#include "image/uv_byte_image.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/basic/scratch.h"

class qpt_JpvPreCueCreator : public kbs_ObjectImpl<qpt_JpvPreCueCreator, kvc_PreCueCreator> {
 public:
  kbs_ObjectRef refGraph;  // a kgp_SpatialGraph
  bool upright = false;    // turns the crop with the face; else it grows to hold a rolled face
  bool allowColor = true;
  // Lengths are pixels of the crop.
  qde_RefDistance refDistance{0, 1, 60};
  kts_Float3DVec refCenter{0, -24, 12};  // of the crop, from the centre of the reference graph
  float refWidth = 200;                  // of the face box
  float refHeight = 240;
  float uvScale = 1;  // the size of the chroma crop relative to the grey one
  qpt_JpvParam yParam;
  qpt_JpvParam uvParam;
  // When positive: the standard deviation of grey levels for which yParam is meant. The steps then
  // follow the contrast of the face.
  float yRefContrast = -1;

  const kbs_ClassId& preCueClass() const override;
  // The image is a kim_ByteImage or a kim_SegmLCByteImage; the graph has no edges.
  void fill(const kim_Image& image, const kgp_SpatialGraph& graph, int32_t id,
            kvc_PreCue& out) const override;

  void fields(kbs_FieldIo& io);

 private:
  kgp_SpatialGraph centredReference() const;
  qpt_FaceCrop cropOf(const kgp_SpatialGraph& graph) const;
  qpt_JpvParam paramFor(const kim_ByteImage& crop) const;
  void encodeColour(const kim_Image& image, qpt_FaceCrop crop, kbs_ByteArr& out) const;

  kbs_Scratch<kim_ByteImage> greyCrop_;
  kbs_Scratch<kim_UVByteImage> chromaCrop_;
};

// Makes a qfh_BitImgCue: the face in the rectangle between two nodes of a reference graph, with one
// bit a pixel.
#pragma once

#include "cue/maker/template_maker.h"
#include "featurevector/creator/face_normalisation.h"

class qfh_BitImgConverter : public kbs_ObjectImpl<qfh_BitImgConverter, kpi_Module> {
 public:
  kbs_ObjectRef lmRef;  // optional: a module that runs first, mostly a landmarker
  qfh_FaceGate gate;
  kbs_ObjectRef refGraph;
  float eyeDistance = 0;   // in the bit image
  bool warpImage = false;  // bends the picture onto the graph; otherwise it is only aligned
  // When the picture isn't bent, the graph takes the shape of the face. That wants about ten
  // landmarks: with fewer, and for heads turned far, the corners may leave no rectangle, and the
  // face gets no template.
  bool warpGraph = true;
  int32_t ulcId = 0;         // the node at the upper left corner
  int32_t llcId = 0;         // the node at the lower right one
  int32_t filterRadius = 0;  // of qfh_BitImgCue::binarize
  bool storeGraph = true;    // qfh_BitImgRelator needs the graph in the cue

  void forgetFaces() override { kpi_forgetFaces(lmRef.object.get()); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  void bendFrameTo(const kgp_SpatialGraph& landmarks);
  // False for a face whose shape gives no frame.
  bool normaliseFace(const kim_ByteImage& picture, const kgp_SpatialGraph& landmarks);

  struct Work {
    qfr_NormalisedFace face;
    kgp_SpatialGraph alignedLandmarks;
    kge_RBFMap2D warp;
  };
  kbs_Scratch<Work> work_;
};

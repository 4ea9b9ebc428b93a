// The model that the two integral-image detectors have in common.
#pragma once

#include "kernel/basic/object_ref.h"
#include "patchfeature/feature/feature.h"

struct qpf_SatDetectorSettings {
  // The size of the window. A side of -1 is taken from the feature.
  int32_t patchWidth = -1;
  int32_t patchHeight = -1;
  float minDefScale = 1;   // the range of scales as long as none is set
  float maxDefScale = -1;  // no limit when negative
  float scaleStep = 1.07177f;
  float overlapThr = 0.25f;  // nothing is merged from 1 on
  int32_t borderWidth = 6;
  int32_t borderHeight = 8;
  kbs_ObjectRef refGraph;  // the landmarks in the patch; two of them tell the size of a face
  int32_t refId1 = 0;
  int32_t refId2 = 1;
  int32_t hitLimit = 1;          // the windows that a detection needs
  kbs_ObjectRef feature;         // a qpf_Feature, or a collection of them
  bool compactFeatures = false;  // needs a min contrast of at least 1
  float minContrast = 0;         // the standard deviation that a window must exceed

  // The range of scales in force. It is not stored; -1 stands for the default.
  float minScale = -1;
  float maxScale = -1;

  // The size in force. A side that is to be taken from the feature is 0 when the reference holds
  // something else, and fatal when it is empty.
  int32_t windowWidth() const;
  int32_t windowHeight() const;
  bool hasRollSteps() const;

  // The scales at which the reference nodes are that many pixels apart.
  void setRange(float minDistance, float maxDistance);
  void setScales(float lowest, float highest);  // the scan never starts below 1

  void fields(kbs_FieldIo& io);
};

// The distance of two nodes in the picture's plane. Fatal when one is missing or both coincide.
float qpf_refDistance(const kgp_SpatialGraph& graph, int32_t id1, int32_t id2);

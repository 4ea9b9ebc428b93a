// What a model file says about a scan of whole pictures with a chain of bit features.
#pragma once

#include "kernel/basic/object_ref.h"

class kbs_FieldIo;
class qbf_Feature;

struct qbf_ScanSettings {
  int32_t patchWidth = -1;  // -1 takes that of the first feature
  int32_t patchHeight = -1;
  float minDefScale = 1.0f;   // the scales until setRange sets others
  float maxDefScale = -1.0f;  // negative: only the picture sets a limit
  float scaleStep = 1.07177f;
  float overlapThr = 0.25f;  // 1 or more keeps overlapping windows
  int32_t borderWidth = 6;
  int32_t borderHeight = 8;
  kbs_ObjectRef bitParam;  // a qbf_BitParam, or a collection with one for each feature
  kbs_ObjectRef feature;   // a qbf_Feature, or a collection: the chain
  kbs_ObjectRef refGraph;  // the landmarks of a window at scale 1
  int32_t refId1 = 0;      // the nodes whose distance is the size of a face
  int32_t refId2 = 1;
  // From a stride of 2 on, a grid of windows is tried first, with preScanLevel stages of the
  // first feature. Each hit then moves to the best window next to it.
  int32_t preScanStride = 1;
  int32_t preScanLevel = 0;
  bool preFilter = false;

  // Not streamed; reading makes them unset again.
  static constexpr float unset = -1.0f;
  float minScale = unset;
  float maxScale = unset;

  const qbf_Feature* firstFeature() const;  // null without one
  // 0 when neither the setting nor a feature tells.
  int32_t windowWidth() const;
  int32_t windowHeight() const;
  // Never below scale 1. Fatal unless both reference nodes exist and lie apart.
  void setRange(float minDistance, float maxDistance);

  // The fields came in groups; an older form has only the first few groups.
  enum FieldGroup { basics, borders, refIds, preScan, filter };
  void fields(kbs_FieldIo& io, FieldGroup last, const char* featureLabel);
};

// The work image of the makers that cut square patches out of a face.
#pragma once

#include "featurevector/creator/face_normalisation.h"
#include "kernel/basic/object_ref.h"
#include "pipeline/common_dcr.h"

struct qfh_PatchFrame {
  kbs_ObjectRef refGraph;
  float eyeDistance = 0;  // in the work image
  int32_t patchWidth = 0;
  int32_t patchBit = -1;  // the group of the nodes that get a patch; -1: all nodes
  // Bends the picture onto the reference graph. Otherwise the picture is only aligned, and the
  // patches move to where the landmarks are.
  bool warpImage = false;

  // Fills the face's image, just large enough for the patches, from the record's picture and
  // landmarks. Returns the centres of the patches in it, in the order of the nodes.
  kge_Cluster2D normalise(const kpi_CommonDCR& record, qfr_NormalisedFace& face) const;
};

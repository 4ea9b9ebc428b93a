// Brings a face into the frame of a reference graph, so that features are taken at the same places
// and in the same size from every picture.
//
// `frame` is a copy of the reference graph in the pixels of the work image, `landmarks` the graph
// that was found on the picture. The two are matched by the node ids that both hold.
#pragma once

#include "graph/graph_pair.h"
#include "image/byte_image.h"

// The distance of the nodes 0 and 1 in the plane; -1 when one of them is missing.
float qfr_eyeDistance(const kgp_SpatialGraph& graph);

// The mask that selects the nodes of one group, or all nodes for -1.
inline kbs_Flags qfr_groupMask(int32_t bit) { return bit == -1 ? kgp_ALL_NODES : 1u << (bit & 31); }

// Both scale about the mean position of all nodes. The second is fatal without two distinct eyes.
void qfr_scaleFrame(kgp_SpatialGraph& frame, float factor);
void qfr_scaleToEyeDistance(kgp_SpatialGraph& frame, float eyeDistance);

// Moves the mean position of all nodes to the middle pixel of a work image.
void qfr_centerFrame(kgp_SpatialGraph& frame, int32_t width, int32_t height);

// Bends the frame so that its nodes lie on the landmarks; the others move with their neighbours.
void qfr_bendFrame(kgp_SpatialGraph& frame, const kgp_SpatialGraph& landmarks, kge_RBFMap2D& warp,
                   kge_RBFType kernel = kge_RBF_LINEAR);

// A face in its frame. Keep one as work state: its buffers serve the next face too.
class qfr_NormalisedFace {
 public:
  kgp_SpatialGraph frame;
  kim_ByteImage image;

  // The frame becomes the reference graph at that eye distance, in the middle of a square image.
  void setFrame(const kgp_SpatialGraph& reference, float eyeDistance, int32_t side);

  // Three ways to fill the image, all fatal for a side above kim_MAX_FACE_SIDE. The first turns,
  // scales and shifts the picture so that the landmarks come close to the nodes of the frame, and
  // returns this map.
  kts_Float2DAlt align(const kim_Image& picture, const kgp_SpatialGraph& landmarks, int32_t width,
                       int32_t height);
  // Bends the picture so that every landmark lies on its node of the frame.
  void warp(const kim_Image& picture, const kgp_SpatialGraph& landmarks, int32_t width,
            int32_t height);
  // Aligns the picture, and bends the frame onto the landmarks as they lie in the image.
  void transferLandmarks(const kim_Image& picture, const kgp_SpatialGraph& landmarks, int32_t width,
                         int32_t height, kge_RBFType kernel = kge_RBF_LINEAR);

  void suppressBackground();  // fades the image outside the convex hull of the frame
  void equalize();            // by the histogram of the frame's bounding box

 private:
  kgp_SpatialGraph alignedLandmarks_;
  kge_RBFMap2D warp_;
};

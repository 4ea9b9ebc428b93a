// The interface of the landmark detectors. They refine the rough landmarks of one face.
#pragma once

#include "graph/spatial_graph.h"
#include "image/byte_image.h"

class qde_LocalDetector : public kbs_ObjectImpl<qde_LocalDetector, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other landmark detector

  // The tilt and the pan that the detector is made for, in degrees; frontal by default.
  virtual kts_Float2DVec refPose() const { return {}; }

  // Returns the confidence, which may be negative. `start` and `result` may be the same graph.
  float locate(const kim_Image& image, const kgp_SpatialGraph& start, kgp_SpatialGraph& result) {
    return locateInImage(image, start, result);
  }

 protected:
  // A detector overrides one of these. The first passes a grey picture, or the luminance of a
  // colour picture, on to the second; the second is fatal.
  virtual float locateInImage(const kim_Image& image, const kgp_SpatialGraph& start,
                              kgp_SpatialGraph& result);
  virtual float locateInGrey(const kim_ByteImage& image, const kgp_SpatialGraph& start,
                             kgp_SpatialGraph& result);
};

// The interface of every face detector. It scans a picture with windows of several scales, and can
// place its reference landmarks on a window that it has found.
#pragma once

#include "detector/det_info.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"

class qde_Detector : public kbs_ObjectImpl<qde_Detector, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other detector

  // The window at scale 1, and the landmarks in it.
  virtual int32_t patchWidth() const = 0;
  virtual int32_t patchHeight() const = 0;
  virtual const kgp_SpatialGraph& refGraph() const = 0;
  virtual const kgp_SpatialGraph& refGraph(int32_t gdx) const;  // by default the same for each gdx

  // Replaces the list by what is found in the region, and returns its size. A region without area
  // stands for the whole picture.
  int32_t detect(const kim_Image& image, const kts_IntRect& region, qde_DetInfoArr& out) {
    return detectInImage(image, region, out);
  }
  int32_t detect(const kim_ByteImage& image, qde_DetInfoArr& out) { return detect(image, {}, out); }

  // The size of the faces to look for, as the distance of the two reference nodes in pixels.
  virtual void setRange(float minDistance, float maxDistance);  // fatal by default
  bool setScaleRange(float minDistance, float maxDistance);     // the same; answers true

  // These answer false, as their defaults do, when the detector has no such setting. A range goes
  // from `start` to `start + width` degrees.
  virtual bool setRollRange(float /*start*/, float /*width*/) { return false; }
  virtual bool setPanRange(float /*start*/, float /*width*/) { return false; }
  virtual bool setTiltRange(float /*start*/, float /*width*/) { return false; }
  virtual bool setSensitivity(float /*value*/) { return false; }
  // Keeps a clone of the object until `clearObjects`. Trackers name rectangles to leave out.
  virtual bool addObject(const kbs_Object& /*object*/) { return false; }
  virtual bool clearObjects() { return false; }

  // The landmarks of a detection; false, as by default, when the detector places none.
  virtual bool graphOf(const qde_DetInfo& /*info*/, kgp_SpatialGraph& /*graph*/) { return false; }
  // May refine them in the picture. By default it doesn't, and `conf` gets the detection's
  // activity. `conf` may be null.
  virtual bool graphOf(const qde_DetInfo& info, const kim_Image& image, kgp_SpatialGraph& graph,
                       float* conf);

 protected:
  // A detector overrides one of these. The first passes a grey picture, or the luminance of a
  // colour picture, on to the second; the second is fatal.
  virtual int32_t detectInImage(const kim_Image& image, const kts_IntRect& region,
                                qde_DetInfoArr& out);
  virtual int32_t detectInGrey(const kim_ByteImage& image, const kts_IntRect& region,
                               qde_DetInfoArr& out);
};

// Turns the reference graph to the detection's pose, about the middle of a window of that size, and
// puts it on the detection's window. The principal matrix becomes the pose.
void qde_placeRefGraph(const kgp_SpatialGraph& reference, int32_t width, int32_t height,
                       const qde_DetInfo& info, kgp_SpatialGraph& graph);

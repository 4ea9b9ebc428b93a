// The interface of the transforms that cut the face under some landmarks into a standard patch.
#pragma once

#include "graph/spatial_graph.h"
#include "image/image.h"

class qde_ImageTrafo : public kbs_ObjectImpl<qde_ImageTrafo, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other transform

  // Whether it makes images of the one class from those of the other; false by default.
  virtual bool canTransform(const kbs_ClassId& sourceClass, const kbs_ClassId& targetClass) const;

  // Whether the landmarks tell where the face lies, as `transform` needs it; true by default.
  virtual bool canPlace(const kgp_SpatialGraph&) const { return true; }

  // `targetGraph` gets the landmarks in the patch, and may be null. Fatal by default.
  virtual void transform(const kim_Image& source, const kgp_SpatialGraph& graph, kim_Image& target,
                         kgp_SpatialGraph* targetGraph);
  void transform(const kim_Image& source, const kgp_SpatialGraph& graph, kim_Image& target) {
    transform(source, graph, target, nullptr);
  }
};

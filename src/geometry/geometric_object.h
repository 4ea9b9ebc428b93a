// What 2D and 3D point sets have in common with every other geometric object.
#pragma once

#include "kernel/runtime/object_impl.h"
#include "tensor/float2d_vec.h"
#include "tensor/float3d_vec.h"

class kge_Cluster2D;
class kgr_Graphics;
class kts_FloatRect;
class kts_Int2DVec;
class kts_VectorMap2D;
class kts_VectorMap3D;

class kge_Object2D : public kbs_ObjectImpl<kge_Object2D, kbs_Object> {
 public:
  virtual kts_Float2DVec center() const = 0;
  // Painting leaves the state of the target alone. Fatal for an object without a picture.
  virtual void paint(const kgr_Graphics& target, int32_t x, int32_t y) const;
  virtual void paint(const kgr_Graphics& target, const kts_Int2DVec& offset) const;
  virtual kge_Object2D& operator+=(const kts_Float2DVec& offset) = 0;
  virtual void scaleAroundCenter(float scale, const kts_Float2DVec& center) = 0;
  virtual void rotateAroundCenter(float angle, const kts_Float2DVec& center) = 0;
  // Become the source, moved from the box into a width x height frame or back.
  virtual void normalize(const kge_Cluster2D& source, const kts_FloatRect& box, float width,
                         float height) = 0;
  virtual void denormalize(const kge_Cluster2D& source, const kts_FloatRect& box, float width,
                           float height) = 0;
  virtual void transform(const kts_VectorMap2D& map) = 0;
};

class kge_Object3D : public kbs_ObjectImpl<kge_Object3D, kbs_Object> {
 public:
  virtual kts_Float3DVec center() const = 0;
  virtual void paint(const kgr_Graphics& target, int32_t x, int32_t y) const;
  virtual void paint(const kgr_Graphics& target, const kts_Int2DVec& offset) const;
  virtual kge_Object3D& operator+=(const kts_Float3DVec& offset) = 0;
  virtual void scaleAroundCenter(float scale, const kts_Float3DVec& center) = 0;
  virtual void transform(const kts_VectorMap3D& map) = 0;

  void fields(kbs_FieldIo& io);
};

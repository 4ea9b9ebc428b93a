// An ordered set of 2D points: landmarks, sampling positions, outlines.
#pragma once

#include "geometry/geometric_object.h"
#include "geometry/point_cluster.h"
#include "tensor/alt_type.h"
#include "tensor/float2d_alt.h"
#include "tensor/rect.h"

class kge_Cluster3D;

class kge_Cluster2D
    : public kge_PointCluster<kge_Cluster2D, kge_Object2D, kts_Float2DVec, kts_VectorMap2D> {
 public:
  kge_Cluster2D() = default;
  kge_Cluster2D(const kge_Cluster2D& other);
  explicit kge_Cluster2D(const kge_Cluster3D& other);  // drops z
  virtual kge_Cluster2D& operator=(const kge_Cluster2D& other);
  kbs_Object& copy(const kbs_Object& other) override;  // from a 2D or 3D cluster
  void fields(kbs_FieldIo& io);

  void rotateAroundCenter(float angle, const kts_Float2DVec& center) override;
  void normalize(const kge_Cluster2D& source, const kts_FloatRect& box, float width,
                 float height) override;
  void denormalize(const kge_Cluster2D& source, const kts_FloatRect& box, float width,
                   float height) override;

  // A grid whose columns follow each other fastest; over a box it ends on the box's edges.
  virtual void initGrid(float x0, float y0, int32_t columns, int32_t rows, float dx, float dy);
  virtual void initGrid(int32_t columns, int32_t rows, const kts_FloatRect& box);
  virtual void initGrid(float x0, float y0, int32_t columns, int32_t rows, float step);

  kts_FloatRect boundingBox() const;
  float spread() const;  // root mean squared distance from the centre

  // The map of the given family that carries these points best onto those of the destination,
  // point by point. Fatal for clusters of different sizes and for kts_TRANS_SCALE_XYZ.
  kts_Float2DAlt alt(const kge_Cluster2D& destination, kts_AltType type) const;
};

class kge_Cluster2DArr : public kbs_ObjectImpl<kge_Cluster2DArr, kbs_Object>,
                         public krt_TmplArr<kge_Cluster2D> {
 public:
  kge_Cluster2DArr() = default;
  kge_Cluster2DArr(const kge_Cluster2DArr&) : kge_Cluster2DArr() {}
  // Copies no elements: every array keeps its own.
  kge_Cluster2DArr& operator=(const kge_Cluster2DArr&) { return *this; }
  bool operator==(const kbs_Object& other) const override;
  void fields(kbs_FieldIo& io);
};

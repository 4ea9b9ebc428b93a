// An ordered set of 3D points.
#pragma once

#include "geometry/geometric_object.h"
#include "geometry/point_cluster.h"
#include "tensor/alt_type.h"
#include "tensor/float3d_alt.h"

class kge_Cluster3D
    : public kge_PointCluster<kge_Cluster3D, kge_Object3D, kts_Float3DVec, kts_VectorMap3D> {
 public:
  kge_Cluster3D() = default;
  kge_Cluster3D(const kge_Cluster3D& other);
  virtual kge_Cluster3D& operator=(const kge_Cluster3D& other);
  kbs_Object& copy(const kbs_Object& other) override;  // from a 3D or 2D cluster, whose z is 0
  void fields(kbs_FieldIo& io);

  // x runs fastest, then y.
  virtual void initGrid(float x0, float y0, float z0, int32_t nx, int32_t ny, int32_t nz, float dx,
                        float dy, float dz);
  virtual void initGrid(float x0, float y0, float z0, int32_t nx, int32_t ny, int32_t nz,
                        float step);

  // As in 2D. Fatal for clusters of different sizes and for the mirrored and L2 families.
  kts_Float3DAlt alt(const kge_Cluster3D& destination, kts_AltType type) const;
};

class kge_Cluster3DArr : public kbs_ObjectImpl<kge_Cluster3DArr, kbs_Object>,
                         public krt_TmplArr<kge_Cluster3D> {
 public:
  kge_Cluster3DArr() = default;
  kge_Cluster3DArr(const kge_Cluster3DArr&) : kge_Cluster3DArr() {}
  // Copies no elements: every array keeps its own.
  kge_Cluster3DArr& operator=(const kge_Cluster3DArr&) { return *this; }
  bool operator==(const kbs_Object& other) const override;
  void fields(kbs_FieldIo& io);
};

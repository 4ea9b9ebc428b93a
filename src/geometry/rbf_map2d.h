// A smooth warp of the plane that carries each point of one cluster onto that of another: an affine
// fit, and a radial kernel on every source point for what the fit leaves.
#pragma once

#include "geometry/cluster2d.h"
#include "geometry/rbf_type.h"
#include "kernel/basic/float_arr.h"
#include "tensor/vector_map.h"

class kge_RBFMap2D : public kbs_ObjectImpl<kge_RBFMap2D, kts_VectorMap2D> {
 public:
  kge_RBFMap2D() { alt_.initIdentity(); }
  kge_RBFMap2D(const kge_RBFMap2D& other);
  kge_RBFMap2D& operator=(const kge_RBFMap2D& other);
  kts_VectorMap2D& assign(const kts_VectorMap2D& other) override;
  bool operator==(const kbs_Object& other) const override;
  void clear() override;
  void fields(kbs_FieldIo& io);

  int32_t type() const { return type_; }
  void setType(int32_t type);
  kts_AltType altType() const { return altType_; }
  void setAltType(kts_AltType type);
  float sigma() const { return sigma_; }
  void setSigma(float sigma);  // the kernel's width, where its type takes one
  const kge_Cluster2D& srcCluster() const { return srcCluster_; }
  const kge_Cluster2D& dstCluster() const { return dstCluster_; }
  // Without force an equal cluster changes nothing, so the warp needs no new init.
  void setSrcCluster(const kge_Cluster2D& cluster, bool force);
  void setDstCluster(const kge_Cluster2D& cluster, bool force);

  void init() const;  // run on the first use after a change; fatal for clusters of different sizes
  const kts_Float2DAlt& alt() const;  // the affine part

  using kts_VectorMap2D::map;
  void map(const kts_Float2DVec& in, kts_Float2DVec& out) const override;
  void mapCluster(const kge_Cluster2D& in, kge_Cluster2D& out) const;

 private:
  int32_t type_ = kge_RBF_LINEAR;
  kts_AltType altType_ = kts_LINEAR;
  kge_Cluster2D srcCluster_;
  kge_Cluster2D dstCluster_;
  // What init makes of the fields above; the automatic kernels also set sigma.
  mutable float sigma_ = 1.0f;
  mutable bool initialised_ = false;
  mutable kts_Float2DAlt alt_;
  mutable kbs_FloatArr localSqDist_;
  mutable kbs_FloatArr xCoeffs_;
  mutable kbs_FloatArr yCoeffs_;
};
